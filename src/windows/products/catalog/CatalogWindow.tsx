import { ClipboardList, FileSpreadsheet, ListChecks, ScanSearch } from 'lucide-react'
import { useRef, useState } from 'react'
import { catalog } from '../../../api/kestav/catalog'
import { SessionStore } from '../../../state/session'
import { WindowStore } from '../../../state/windows'
import { BusyButton } from '../../../ui/BusyButton'
import { ConfirmDialog } from '../../../ui/dialogs/ConfirmDialog'
import { useRead } from '../../../ui/lists/useRead'
import { PanelCard } from '../../../ui/PanelCard'
import { TabStrip } from '../../../ui/TabStrip'
import { useWrite } from '../../../ui/writes/useWrite'
import { AvailabilityRequests } from './AvailabilityRequests'
import { CatalogEntriesList } from './CatalogEntriesList'
import { CatalogEntryEditor } from './CatalogEntryEditor'
import { CatalogImport } from './CatalogImport'
import { CatalogSmartAdd } from './CatalogSmartAdd'
import type { CatalogEntryPrefill } from './entryForm'
import { catalogSettingsQuery } from './queries'

const TABS = [
  { id: 'entries', label: 'الموديلات', icon: ListChecks },
  { id: 'smart', label: 'إضافة ذكية', icon: ScanSearch },
  { id: 'import', label: 'استيراد ملف', icon: FileSpreadsheet },
  { id: 'requests', label: 'طلبات التوفير', icon: ClipboardList },
] as const
type CatalogTab = (typeof TABS)[number]['id']

type OpenEntry = {
  /** Null: a new one. */
  id: number | null
  prefill?: CatalogEntryPrefill
  /** Tells one opening from the next; a new entry stays the same opening when it is saved. */
  opening: number
}

/** The models that the online store presents, apart from the stock. */
export function CatalogWindow() {
  const active = WindowStore((s) => s.active === 'catalog')
  const isAdmin = SessionStore((s) => s.session?.user.role === 'admin')
  const { data: settings } = useRead({ ...catalogSettingsQuery, enabled: isAdmin && active })
  const [tab, setTab] = useState<CatalogTab>('entries')
  const [entry, setEntry] = useState<OpenEntry | null>(null)
  const openings = useRef(0)
  const [search, setSearch] = useState('')
  const [leftId, setLeftId] = useState<number>()
  const [isUnsaved, setUnsaved] = useState(false)
  /** Where the user wants to go from an entry with unsaved changes. */
  const [wantedTab, setWantedTab] = useState<CatalogTab | null>(null)

  function openCatalogEntry(id: number | null, prefill?: CatalogEntryPrefill) {
    setEntry({ id, prefill, opening: ++openings.current })
    setTab('entries')
  }
  function show(next: CatalogTab) {
    setWantedTab(null)
    // Back from an entry the list is as it was; another tab's begins anew.
    setLeftId(next === tab ? (entry?.id ?? undefined) : undefined)
    if (next !== tab) setSearch('')
    setEntry(null)
    setTab(next)
  }
  const leaveFor = (next: CatalogTab) => (isUnsaved ? setWantedTab(next) : show(next))
  if (isAdmin && settings && !settings.catalog_layer) {
    return (
      <div className="k-frame-body">
        <CatalogActivation />
      </div>
    )
  }
  return (
    <div className="k-frame-body">
      <TabStrip label="أقسام الكتالوج" tabs={TABS} value={tab} onChange={leaveFor} />
      {tab === 'entries' &&
        (entry ? (
          <CatalogEntryEditor
            key={entry.opening}
            entryId={entry.id}
            prefill={entry.prefill}
            onClose={() => leaveFor('entries')}
            onUnsavedChange={setUnsaved}
            onSaved={(id) => setEntry((now) => (now?.opening === entry.opening ? { ...now, id } : now))}
          />
        ) : (
          <CatalogEntriesList
            enabled={active}
            search={search}
            onSearch={setSearch}
            leftId={leftId}
            onOpen={openCatalogEntry}
            onCreate={() => openCatalogEntry(null)}
          />
        ))}
      {tab === 'smart' && (
        <CatalogSmartAdd onOpen={openCatalogEntry} onCreate={(prefill) => openCatalogEntry(null, prefill)} />
      )}
      {tab === 'import' && <CatalogImport onOpen={openCatalogEntry} />}
      {tab === 'requests' && <AvailabilityRequests enabled={active} />}
      <ConfirmDialog
        open={wantedTab !== null}
        title="تجاهل التغييرات؟"
        message="لديك تغييرات غير محفوظة على هذا الموديل."
        confirmLabel="تجاهل وإغلاق"
        tone="danger"
        busy={false}
        onConfirm={() => wantedTab && show(wantedTab)}
        onClose={() => setWantedTab(null)}
      />
    </div>
  )
}

function CatalogActivation() {
  const activate = useWrite({
    send: () => catalog.saveSettings({ catalog_layer: true }),
    success: () => 'فُعّل الكتالوج الرئيسي لهذه الشركة',
    refreshes: ['catalog'],
    endsRefreshed: true,
  })
  return (
    <PanelCard title="الكتالوج الرئيسي غير مفعّل">
      <p className="k-soft max-w-3xl pb-3">
        الكتالوج يحفظ موديلات الأجهزة ومواصفاتها وصورها منفصلة عن المخزون: لا ينشئ كميات ولا أسعاراً، ولا يظهر في نقطة
        البيع. يمكن نشر موديل في المتجر «بطلب التوفير» قبل شرائه.
      </p>
      <BusyButton className="k-btn primary mb-2" busy={activate.isPending} onClick={() => activate.mutate()}>
        تفعيل الكتالوج لهذه الشركة
      </BusyButton>
    </PanelCard>
  )
}
