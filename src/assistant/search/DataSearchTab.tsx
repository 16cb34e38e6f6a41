import { Search } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { NO_DRAFT } from '../../marks'
import { AssistantStore, conversationScope, type ToolSource } from '../../navigation/assistantStore'
import { BusyButton } from '../../ui/BusyButton'
import { SelectField } from '../../ui/fields/SelectField'
import { useRead } from '../../ui/lists/useRead'
import { arabicMessage } from '../arabicMessage'
import { callServerTool, loadToolCatalog, type ToolCatalogue } from '../engine/serverTools'
import { toolTitle } from '../engine/toolRecords'
import { SourcesList } from '../results/SourcesList'
import './search.css'

const SEARCH_TOOLS = [
  'search_customer',
  'search_orders',
  'search_products',
  'search_supplier',
  'search_delivery_agents',
]

const offeredBy = (catalogue?: ToolCatalogue) =>
  SEARCH_TOOLS.filter((name) => catalogue?.tools.some((tool) => tool.name === name))
const usedOf = (offered: string[], chosen: string) => (offered.includes(chosen) ? chosen : offered[0])

/** Finds records by the server's own search, without any model. */
export function DataSearchTab() {
  const scope = AssistantStore((s) => s.scope)
  const catalogue = useRead({
    queryKey: ['assistant', 'catalog', scope],
    queryFn: loadToolCatalog,
    staleTime: 30_000,
    retry: false,
    // Another account's tools are not this one's.
    placeholderData: undefined,
  })
  const [chosen, choose] = useState('search_customer')
  const [text, setText] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const [result, setResult] = useState<ToolSource | null>(null)

  const offered = offeredBy(catalogue.data)
  const tool = usedOf(offered, chosen)
  // Who types faster than the server answers is not ignored: the search waits for it.
  const canSearch = tool !== undefined || catalogue.isPending
  const query = text.trim()

  function submit(event: FormEvent) {
    event.preventDefault()
    void search(catalogue.isPending)
  }

  async function search(asksForTools: boolean) {
    if (!canSearch || !query || busy) return
    const asked = conversationScope()
    setError('')
    setResult(null)
    setBusy(true)
    try {
      const { data } = asksForTools ? await catalogue.refetch({ cancelRefetch: false }) : catalogue
      const name = usedOf(offeredBy(data), chosen)
      // What kept the catalogue away is said below.
      const found = name && (await callServerTool(name, { query, limit: 10 }, data?.scope ?? '', asked))
      if (found && asked === conversationScope()) setResult(found)
    } catch (failure) {
      if (asked === conversationScope()) setError(arabicMessage(failure, 'تعذر البحث'))
    }
    setBusy(false)
  }

  function tryAgain() {
    setError('')
    // A search may have failed because the account's tools have changed.
    void (error && canSearch && query ? search(true) : catalogue.refetch())
  }

  return (
    <div className="assistant-content assistant-learn">
      <p className="hint">بحث مباشر من أدوات كيستاف ضمن صلاحيات حسابك. ما يحتاج نموذجاً لغوياً.</p>
      <form className="assistant-data-search" {...NO_DRAFT} onSubmit={submit}>
        <SelectField
          aria-label="نوع بحث المساعد"
          value={tool}
          disabled={!offered.length}
          onChange={choose}
          options={offered.map((name) => ({ value: name, label: toolTitle(name) }))}
        />
        <input
          // biome-ignore lint/a11y/noAutofocus: who opens the tab is about to type
          autoFocus
          className="k-input"
          aria-label="البحث ببيانات كيستاف"
          placeholder="اسم أو رقم أو باركود…"
          autoComplete="off"
          maxLength={150}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <BusyButton
          type="submit"
          className="k-btn primary"
          busy={busy}
          busyLabel="أبحث…"
          disabled={!canSearch || !query}
        >
          <Search className="i" />
          بحث
        </BusyButton>
      </form>
      {(error || catalogue.error) && (
        <div className="k-note" data-tone="danger" role="alert">
          <span className="k-grow">{error || arabicMessage(catalogue.error, 'الأدوات غير متاحة')}</span>
          <button type="button" className="k-btn sm" onClick={tryAgain}>
            إعادة المحاولة
          </button>
        </div>
      )}
      {result && (
        <>
          <p className="hint">حدد السجل الصحيح إذا تشابهت الأسماء.</p>
          <SourcesList sources={[result]} expanded />
        </>
      )}
    </div>
  )
}
