import { LoaderCircle, Store } from 'lucide-react'
import { branchesMetaQuery } from '../../../navigation/branchesMeta'
import { useSwitchScope } from '../../../navigation/useSwitchScope'
import { useRead } from '../../../ui/lists/useRead'
import { FailureNote } from '../../../ui/writes/FailureNote'

/** Asks for one branch while the user looks at all of them: stock and cash belong to a branch. */
export function BranchChoiceBanner({ branchId }: { branchId: number | null | undefined }) {
  const { data, error } = useRead({ ...branchesMetaQuery, enabled: branchId === null })
  const choice = useSwitchScope()
  const scope = data?.scope
  const isChosen = (id: number) =>
    choice.isPending && 'branch_id' in choice.variables && choice.variables.branch_id === id
  if (branchId !== null) return null
  if (!scope) return <FailureNote error={error} missing="فروع البيع" className="flex-none" />
  if (scope.branches.length < 2) return null
  return (
    <div
      className="k-note flex-none flex-wrap items-center"
      data-tone="warning"
      role="alert"
      aria-label="اختيار فرع البيع"
    >
      <Store className="i" />
      <p className="k-grow">
        <b className="font-semibold">اختر فرع البيع قبل البدء</b>
        <br />
        أنت تعرض «جميع الفروع»، والبيع يُسجَّل على فرع واحد محدد (مخزونه وصندوقه). اختر الفرع الذي تبيع منه.
      </p>
      {scope.can_switch ? (
        <div className="k-toolbar flex-wrap">
          {scope.branches.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              className="k-btn sm"
              disabled={choice.isPending}
              onClick={() => choice.mutate({ branch_id: id })}
            >
              {isChosen(id) ? <LoaderCircle className="i k-spin" /> : <Store className="i" />}
              {name}
            </button>
          ))}
        </div>
      ) : (
        <p>لا تملك صلاحية تبديل الفرع؛ راجع المدير.</p>
      )}
    </div>
  )
}
