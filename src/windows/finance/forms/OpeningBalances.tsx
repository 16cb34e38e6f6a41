import type { ReactNode } from 'react'
import { finance, type OpeningBalanceMigration } from '../../../api/kestav/finance'
import { BusyButton } from '../../../ui/BusyButton'
import { DetailRow } from '../../../ui/DetailRow'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { DrawerSection, PartLoading } from '../DrawerRead'
import type { SettingsPart } from './settingsCommand'

/** The figures with which the company starts its books, approved once. */
export function OpeningBalances({ children, ...part }: SettingsPart & { children: ReactNode }) {
  const migration = useRead({ queryKey: ['finance', 'migration'], queryFn: finance.migration })
  return (
    <DrawerSection title="مراجعة الأرصدة الافتتاحية">
      {children}
      <p className="k-soft flex items-center gap-2 py-2 text-xs">
        راجع الفروقات أولاً. التطبيق يسجل تسوية افتتاحية مرة واحدة ويحفظ العمليات السابقة.
        <FeatureExplainer text="الفواتير وأقساطها تُحسب مرة واحدة. الدين المستقل يُعتمد بمتبقيه فقط، بدون إعادة قبض الدفعات القديمة أو تسجيل أرباح. إذا سبق اعتماد الافتتاحي، يُعرض اعتماد الديون المستقلة فقط؛ لا تُعاد تسوية الصناديق أو الموردين." />
      </p>
      <FailureNote error={migration.error} missing="الأرصدة الافتتاحية" />
      <PartLoading read={migration}>جارٍ تحميل الأرصدة…</PartLoading>
      {migration.data && <Preview preview={migration.data} {...part} />}
    </DrawerSection>
  )
}

function Preview({ preview, disabled, onCommand }: SettingsPart & { preview: OpeningBalanceMigration }) {
  const { hash, issues = [], rows, complete, debt_upgrade_required: onlyDebts } = preview
  const reason = onlyDebts ? 'اعتماد الديون المستقلة بعد مراجعة الفروقات' : 'اعتماد الأرصدة بعد مراجعة الفروقات'
  return (
    <>
      {issues.map((issue) => (
        <p key={issue} className="k-warn py-1">
          {issue}
        </p>
      ))}
      {rows.map(({ key, name, target, difference }) => (
        <DetailRow
          key={key}
          label={name}
          value={
            <span>
              <Money exact amount={target} />
              <small className="k-faint block">
                <Sentence text={`فرق: ${formatAmount(difference)}`} />
              </small>
            </span>
          }
        />
      ))}
      {complete && !onlyDebts ? (
        <p className="k-good py-2">تم اعتماد الأرصدة الافتتاحية</p>
      ) : (
        <BusyButton
          className="k-btn mt-2"
          busy={false}
          disabled={disabled || issues.length > 0}
          onClick={() => onCommand({ operation: 'migration.apply', fields: { preview_hash: hash, reason } })}
        >
          {onlyDebts ? 'اعتماد الديون المستقلة المعروضة' : 'اعتماد الأرصدة المعروضة'}
        </BusyButton>
      )}
    </>
  )
}
