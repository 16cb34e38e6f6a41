import { branches } from '../../../api/kestav/branches'
import { BusyButton } from '../../../ui/BusyButton'
import { PanelCard } from '../../../ui/PanelCard'
import { useWrite } from '../../../ui/writes/useWrite'

/** Explains what working with several branches would change, and turns it on. */
export function SingleBranchBanner({ manager, online }: { manager: boolean; online: boolean }) {
  const enable = useWrite({
    send: () => branches.setFeature(true),
    success: () => 'فُعّل تعدد الفروع — لم تتغير أي بيانات أو أرصدة',
    refreshes: ['branches'],
  })
  return (
    <PanelCard title="تعدد الفروع غير مفعّل" className="flex-none">
      <div className="flex flex-wrap items-center gap-4 pb-2">
        <p className="k-soft k-grow">
          كل العمليات تُسجَّل على الفرع الأساسي كما هي اليوم. عند التفعيل تظهر إضافة الفروع ومحدد نطاق العمل في الشريط
          العلوي. التفعيل وحده لا يغيّر أي رصيد أو ربح أو مخزون.
        </p>
        {manager ? (
          <BusyButton
            className="k-btn primary"
            busy={enable.isPending}
            disabled={!online}
            onClick={() => enable.mutate()}
          >
            تفعيل تعدد الفروع
          </BusyButton>
        ) : (
          <span className="k-faint">التفعيل للمدير العام</span>
        )}
      </div>
    </PanelCard>
  )
}
