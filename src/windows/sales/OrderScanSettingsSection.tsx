import { ScanBarcode } from 'lucide-react'
import { usePermission } from '../../state/session'
import { RadioGroup } from '../../ui/fields/RadioGroup'
import { SettingsRow, SettingsSection, SettingsSwitch } from '../../ui/settingsBlocks'
import { OrderScanSettingsStore, SCAN_ACTIONS } from './orderScanSettings'

const choices = SCAN_ACTIONS.map(({ id, ...action }) => ({ value: id, ...action }))

export function OrderScanSettingsSection() {
  const { scanAction, autoSaveShipping, update } = OrderScanSettingsStore()
  const canManage = usePermission('manage_orders')
  return (
    <SettingsSection title="مسح باركود الطلب" icon={ScanBarcode}>
      <SettingsRow
        title="عند مسح باركود طلب"
        hint={
          canManage
            ? 'في نافذة الطلبات: يفتح نافذة إدخال باركود شركة النقل، أو تفاصيل الطلب، أو يتجاهل الماسح.'
            : 'إدخال باركود شركة النقل يحتاج صلاحية إدارة الطلبات؛ سيُفتح تفاصيل الطلب بدلاً منه.'
        }
      >
        <RadioGroup
          className="k-seg grid grid-cols-2"
          label="عند مسح باركود طلب"
          value={scanAction}
          options={choices}
          onChange={(action) => update({ scanAction: action })}
        >
          {({ label, icon: ActionIcon }) => (
            <>
              <ActionIcon className="i" />
              {label}
            </>
          )}
        </RadioGroup>
      </SettingsRow>
      <SettingsRow
        title="حفظ تلقائي بعد آخر قطعة"
        hint="عند مسح باركود آخر قطعة يُحفظ مباشرة وتُغلق النافذة لتمسح الطلب التالي. عند إيقافه تضغط «حفظ» بنفسك."
      >
        <SettingsSwitch
          label="حفظ تلقائي بعد آخر قطعة"
          on={autoSaveShipping}
          disabled={scanAction !== 'shipping'}
          onChange={(on) => update({ autoSaveShipping: on })}
        />
      </SettingsRow>
    </SettingsSection>
  )
}
