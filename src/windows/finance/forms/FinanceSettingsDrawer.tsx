import { useState } from 'react'
import { type FinanceMeta, type FinanceSettings, finance } from '../../../api/kestav/finance'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { CheckField } from '../../../ui/fields/CheckField'
import { FigureInput } from '../../../ui/fields/FigureInput'
import { SelectField } from '../../../ui/fields/SelectField'
import { useRead } from '../../../ui/lists/useRead'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { DrawerSection, PartLoading } from '../DrawerRead'
import { FinanceDrawer } from '../FinanceDrawer'
import { FinanceField } from '../FinanceField'
import { useFinanceCommand } from '../useFinanceCommand'
import { NewAccountFields } from './NewAccountFields'
import { OpeningBalances } from './OpeningBalances'
import { PeriodClosingPanel } from './PeriodClosingPanel'
import type { SettingsCommand } from './settingsCommand'

const POLICY_LABELS = {
  allow_negative: 'السماح برصيد سالب',
  separate_approval: 'المنشئ يختلف عن المعتمد',
  approval_limit: 'حد الاعتماد العادي',
  sensitive_threshold: 'حد العمليات الحساسة',
  low_balance: 'تنبيه انخفاض الرصيد',
  due_warning_days: 'أيام التنبيه قبل الاستحقاق',
}

export const SETTINGS = 'إعدادات الحسابات'

type FinanceSettingsDrawerProps = {
  meta: FinanceMeta
  online: boolean
  onClose: () => void
  onOtherBranch: () => void
}

export function FinanceSettingsDrawer({ meta, online, onClose, onOtherBranch }: FinanceSettingsDrawerProps) {
  const [policy, setPolicy] = useState<FinanceSettings['policy']>({})
  const [mappings, setMappings] = useState<Record<string, number>>({})
  const [newAccount, setNewAccount] = useState('')
  /** What the last command left unsaved. */
  const [rest, setRest] = useState({ edits: false, account: false })
  const settings = useRead({ queryKey: ['finance', 'settings'], queryFn: finance.settings })
  const savedPolicy = (key: string) => settings.data?.policy[key] ?? meta.policy[key]
  const editedPolicy = Object.fromEntries(Object.entries(policy).filter(([key, value]) => value !== savedPolicy(key)))
  const editedMappings = (settings.data?.mappings ?? []).flatMap(({ key, account_id: saved }) => {
    const account_id = mappings[key] ?? saved
    return account_id === saved ? [] : { key, account_id }
  })
  const isEdited = Object.keys(editedPolicy).length + editedMappings.length > 0
  const hasNewAccount = newAccount.trim() !== ''
  const write = useFinanceCommand<SettingsCommand>('finance', {
    send: ({ key, body: { operation, fields } }) => finance.command(operation, fields, key),
    success: () => 'تم حفظ الإعدادات',
    // Each button saves its own part: what is typed into the others would go with the drawer.
    onSaved: (_, { operation }) => {
      const edits = isEdited && operation !== 'settings.save'
      const account = hasNewAccount && operation !== 'account.create'
      if (operation === 'account.create') setNewAccount('')
      if (edits || account) setRest({ edits, account })
      else onClose()
    },
    onOtherBranch,
  })
  function send(command: SettingsCommand) {
    setRest({ edits: false, account: false })
    write.submit(() => command)
  }
  return (
    <FinanceDrawer
      title={SETTINGS}
      write={write}
      submitLabel={write.isFrozen ? 'إعادة إرسال نفس الطلب' : 'حفظ الإعدادات'}
      busyLabel="جارٍ الحفظ…"
      disabled={!online || !settings.data}
      touched={isEdited || hasNewAccount}
      onSubmit={() => send({ operation: 'settings.save', fields: { policy: editedPolicy, mappings: editedMappings } })}
      onClose={onClose}
    >
      {rest.edits && isEdited && <Rest>بقيت تعديلات لم تُحفظ. اضغط «حفظ الإعدادات».</Rest>}
      <p className="k-soft text-xs">
        السياسات تضبط الاعتماد وحدود المبلغ. تغيير الربط مسموح للحساب بلا رصيد فقط، حتى لا تنفصل أرصدته السابقة.
      </p>
      <FailureNote error={settings.error} missing="الإعدادات" />
      {Object.entries(POLICY_LABELS).map(([key, label]) => {
        const value = policy[key] ?? savedPolicy(key)
        const change = (next: boolean | number) => setPolicy((now) => ({ ...now, [key]: next }))
        return typeof value === 'boolean' ? (
          <CheckField key={key} label={label} checked={value} onChange={change} />
        ) : (
          <FinanceField key={key} label={label}>
            <FigureInput
              grouped
              value={String(value ?? (settings.data ? 0 : ''))}
              onChange={(digits) => change(Number(digits))}
            />
          </FinanceField>
        )
      })}
      <DrawerSection
        title="ربط الحسابات المحاسبية"
        help={<FeatureExplainer text="كل نوع حركة يستخدم حساباً من دليل الحسابات الحالي. لا ننشئ دفتر أرصدة منفصلاً." />}
      >
        <div className="grid grid-cols-1 gap-3 pt-2">
          <PartLoading read={settings}>جارٍ تحميل ربط الحسابات…</PartLoading>
          {settings.data?.mappings
            .filter(({ key }) => !key.startsWith('treasury:'))
            .map((mapping) => (
              <FinanceField key={mapping.key} label={mapping.name}>
                <SelectField
                  value={mappings[mapping.key] ?? mapping.account_id}
                  options={accountsFor(mapping, settings.data?.chart ?? [])}
                  onChange={(account: number) => setMappings((now) => ({ ...now, [mapping.key]: account }))}
                />
              </FinanceField>
            ))}
        </div>
      </DrawerSection>
      {rest.account && hasNewAccount && <Rest>لم يُضف الحساب الجديد بعد. اضغط «إضافة الحساب» أو امسح اسمه.</Rest>}
      <NewAccountFields
        name={newAccount}
        onName={setNewAccount}
        branchId={meta.branches[0]?.id}
        disabled={!online || write.locked}
        onCommand={send}
      />
      <OpeningBalances disabled={!online || write.locked} onCommand={send}>
        <PeriodClosingPanel online={online} />
      </OpeningBalances>
    </FinanceDrawer>
  )
}

/** With the account that it has: where that may not be changed, the list may lack it. */
function accountsFor({ account_id, type }: FinanceSettings['mappings'][number], chart: FinanceSettings['chart']) {
  const accounts = chart.filter((account) => account.type === type || account.id === account_id)
  const options = accounts.map(({ id, code, name }) => ({ value: id, label: `${code} · ${name}` }))
  const isListed = accounts.some(({ id }) => id === account_id)
  return isListed ? options : [{ value: account_id, label: `حساب #${account_id}` }, ...options]
}

/** Among the fields that it is about. */
const bringIntoView = (message: HTMLElement | null) => message?.scrollIntoView({ block: 'center' })

const Rest = ({ children }: { children: string }) => (
  <p ref={bringIntoView} className="k-note" data-tone="warning" role="status">
    {children}
  </p>
)
