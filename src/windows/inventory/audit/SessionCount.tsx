import { ArrowUp, Camera } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { AuditLine, AuditSession, AuditStatus } from '../../../../shared/inventoryAudit'
import type { Permission } from '../../../../shared/session'
import { NO_DRAFT } from '../../../marks'
import { FailedState } from '../../../ui/FailedState'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { SearchField } from '../../../ui/fields/SearchField'
import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'
import { SelectField } from '../../../ui/fields/SelectField'
import { IconButton } from '../../../ui/IconButton'
import { intoView } from '../../../ui/intoView'
import { Pager } from '../../../ui/lists/Pager'
import { usePageInRange } from '../../../ui/lists/usePageInRange'
import { useDebouncedValue } from '../../../ui/useDebouncedValue'
import { failureMessage } from '../../../ui/writes/failures'
import { CountCard } from './CountCard'
import { Figures } from './Figures'
import { LineProduct } from './LineProduct'
import { LineTile } from './LineTile'
import { LINE_FILTERS, type LineFilter, type LinePlace, type useAuditLines } from './queries'
import { SearchResults } from './SearchResults'
import type { AuditCounting, ScanMode } from './useCounting'

const FILTER_LABELS: Record<LineFilter, string> = {
  all: 'الكل',
  matched: 'مطابق',
  shortage: 'نقص',
  surplus: 'زيادة',
  unreviewed: 'قيد المراجعة',
  uncounted: 'غير مجرود',
  excluded: 'مستبعد',
}
/** They tell what the system expects. */
const COMPARISONS: readonly LineFilter[] = ['matched', 'shortage', 'surplus']

const SCAN_MODES: { value: ScanMode; label: string }[] = [
  { value: 'select', label: 'تحديد الصنف' },
  { value: 'count', label: 'عد قطعة لكل قراءة' },
]

const reviewWord = (status: AuditStatus) =>
  status === 'posted'
    ? 'عرض تقرير الجرد'
    : status === 'counting'
      ? 'إنهاء الجرد ومراجعة النتائج'
      : 'مراجعة واعتماد الجرد'

type SessionCountProps = {
  scope: string
  serverUrl: string | null
  active: boolean
  session: AuditSession
  lines: ReturnType<typeof useAuditLines>
  place: LinePlace
  /** Another place starts at its first page unless told otherwise. */
  onPlace: (place: Partial<LinePlace>) => void
  counting: AuditCounting
  can: (permission: Permission) => boolean
  locked: boolean
  onCamera: () => void
  onDetails: (line: AuditLine) => void
  onReview: () => void
}

/** The lines of one session, to be searched, scanned and counted. */
export function SessionCount(props: SessionCountProps) {
  const { scope, serverUrl, active, session, lines, place, onPlace, counting, can, locked } = props
  const { card, cardOpen, search, searchField } = counting
  const held = locked || cardOpen
  const isCounting = session.status === 'counting'
  const list = useRef<HTMLDivElement>(null)
  const settledSearch = useDebouncedValue(search, 250)

  const { data, isPlaceholderData } = lines
  const failure = lines.error
  usePageInRange(place.page, isPlaceholderData ? undefined : data?.total_pages, (page) => onPlace({ page }))

  // Lines of several places look alike otherwise.
  const placeOf = (line: AuditLine) =>
    place.location || session.locations.length < 2
      ? undefined
      : session.locations.find(({ key }) => key === line.location_key)?.name
  const isOnTile = card?.origin === 'row'
  // A refreshed list may have lost the tile that the card was opened on. At its head it isn't drawn anew, which would take
  // the focus from who is typing there.
  const left = isOnTile && data?.items.every((line) => line.id !== card.line.id) ? card.line : null
  // What was asked for stands at the top of the list.
  const asked = search ? 'results' : cardOpen && (left || !isOnTile) ? card?.line.id : null
  useEffect(() => {
    if (!asked) return
    list.current?.scrollTo(0, 0)
    // In a short window the list scrolls together with all that stands above it.
    intoView(searchField.current)
  }, [asked, searchField])
  const countCard = card && <CountCard counting={counting} locked={locked} />

  return (
    <>
      <div className="audit-tools" {...NO_DRAFT}>
        <div className="flex min-w-0 items-center gap-2">
          <span className="k-soft whitespace-nowrap">موقع العد</span>
          <SelectField
            className="min-w-44 max-w-80"
            aria-label="موقع العد"
            value={place.location}
            placeholder="كل مواقع الجلسة"
            options={session.locations.map(({ key, branch_name, name }) => ({
              value: key,
              label: `${branch_name} · ${name}`,
            }))}
            disabled={held}
            onChange={(location) => onPlace({ location })}
          />
          <FeatureExplainer
            label="شرح نطاق الجلسة"
            text="كل صنف يحسب لكل موقع لوحده. نطاق الجلسة ثابت من البداية؛ تبديل موقع العد لا يخلط الكميات، وجرد مخازن الجملة لا يجمع مع مرآة مخزون الفروع."
          />
        </div>
        <Figures
          className="k-panel min-w-64 flex-1 py-1"
          figures={[
            { label: 'تم جردها', value: session.stats.counted, tone: 'violet' },
            { label: 'نقص', value: session.stats.shortage, tone: 'danger' },
            { label: 'زيادة', value: session.stats.surplus, tone: 'azure' },
          ]}
        />
        <div className="flex items-center gap-2">
          <span className="k-soft">المسح</span>
          <SegmentedChoice
            label="وضع مسح الجرد"
            value={counting.scanMode}
            options={SCAN_MODES}
            disabled={held}
            onChange={counting.setScanMode}
          />
          <IconButton label="مسح بالكاميرا" disabled={held || !isCounting} onClick={props.onCamera}>
            <Camera className="i" />
          </IconButton>
          <FeatureExplainer text="القارئ يحدد الصنف أو يزيد العد قطعة لكل قراءة حسب الوضع. الأكواد المشتركة بين مقاسات تتطلب اختيار المقاس، ولا نجمع عد موظف آخر تلقائياً. الأرقام التسلسلية تحتاج سجل وحدات مستقل وهو غير متاح في المصدر الحالي." />
        </div>
      </div>
      <SearchField
        ref={searchField}
        className="flex-none"
        label="بحث أصناف الجرد"
        placeholder="اسم، باركود، SKU أو موديل…"
        value={search}
        disabled={held}
        onChange={counting.setSearch}
        onSubmit={counting.scanTyped}
        scanner
      />
      <div ref={list} className="audit-list">
        {search && (
          <SearchResults
            {...{ scope, serverUrl, active, placeOf }}
            sessionId={session.id}
            location={place.location}
            text={search}
            settled={settledSearch}
            disabled={held || !isCounting}
            onChoose={(line) => counting.open(line, 'search')}
          />
        )}
        {card && !isOnTile && (
          <div className="k-panel audit-tile max-w-xl">
            <LineProduct line={card.line} serverUrl={serverUrl} size={52} place={placeOf(card.line)} />
            {countCard}
          </div>
        )}
        <section className="flex flex-wrap gap-1" aria-label="فلاتر الجرد">
          {LINE_FILTERS.map(
            (filter) =>
              (can('inventory.audit.system') || !COMPARISONS.includes(filter)) && (
                <button
                  key={filter}
                  type="button"
                  className="k-btn sm"
                  aria-pressed={filter === place.filter}
                  disabled={held}
                  onClick={() => onPlace({ filter })}
                >
                  {FILTER_LABELS[filter]}
                </button>
              ),
          )}
        </section>
        <section aria-label="قائمة المنتجات المجردة">
          {!data && !failure && (
            <p className="k-state" role="status">
              جارٍ تحميل الأصناف…
            </p>
          )}
          {failure && !data && <FailedState message={failureMessage(failure)} onRetry={() => void lines.refetch()} />}
          {data?.items.length === 0 && (
            <p className="k-state">ابحث عن الصنف وأضفه، أو افتح «غير مجرود» لمتابعة النطاق المخطط.</p>
          )}
          <ul className="audit-tiles">
            {data &&
              [...(left ? [left] : []), ...data.items].map((line) => (
                <LineTile
                  key={line.id}
                  line={line}
                  serverUrl={serverUrl}
                  place={placeOf(line)}
                  canCount={!held && isCounting && can('inventory.audit.count')}
                  onCount={() => counting.open(line, 'row')}
                  onDetails={() => props.onDetails(line)}
                  isLeft={line === left}
                >
                  {isOnTile && line.id === card.line.id && countCard}
                </LineTile>
              ))}
          </ul>
        </section>
        {data && (
          // Another page would take the tile away on which a count is open.
          <fieldset className="contents" disabled={held}>
            <Pager
              page={place.page}
              pageSize={place.pageSize}
              totalPages={data.total_pages}
              total={data.total}
              noun="صنف"
              onPage={(page) => onPlace({ page })}
              onPageSize={(pageSize) => onPlace({ pageSize })}
            />
          </fieldset>
        )}
        <button
          type="button"
          className="k-btn quiet self-center"
          onClick={() => {
            list.current?.scrollTo(0, 0)
            searchField.current?.focus()
          }}
        >
          <ArrowUp className="i s" />
          العودة إلى البحث
        </button>
      </div>
      <button type="button" className="k-btn wide audit-review" disabled={held} onClick={props.onReview}>
        {reviewWord(session.status)}
      </button>
    </>
  )
}
