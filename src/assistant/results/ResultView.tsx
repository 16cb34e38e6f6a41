import { ArrowDown, ArrowUp, FileSpreadsheet, Printer } from 'lucide-react'
import { useRef } from 'react'
import { formatNumber } from '../../format'
import type { ToolSource } from '../../navigation/assistantStore'
import { navigateTo } from '../../navigation/navigateTo'
import { downloadCsv } from '../../ui/downloadFile'
import { recordTarget } from '../engine/toolRecords'
import { plainText, type ResultBarGroup, type ResultKpi, type ResultViewData, resultCsv } from './buildResultView'
import { printElement } from './printElement'

/** A tool's result as figures, bars and a table whose records open. */
export function ResultView({ source, view }: { source: ToolSource; view: ResultViewData }) {
  const block = useRef<HTMLDivElement>(null)
  const { kpis, bars, table } = view
  if (!kpis.length && !bars.length && !table) return null
  return (
    <div ref={block} className="assistant-view">
      <h3 className="assistant-print-title">{source.title}</h3>
      {kpis.length > 0 && (
        <dl className="figures">
          {kpis.map((kpi) => (
            <div key={kpi.key}>
              <dt>{kpi.label}</dt>
              <dd>
                <Value value={kpi.value} money={kpi.money} />
              </dd>
              {kpi.previous !== undefined && <Change kpi={kpi} />}
            </div>
          ))}
        </dl>
      )}
      {bars.map((group) => (
        <Bars key={group.title} group={group} />
      ))}
      {table && (
        <div className="rows">
          <table>
            <thead>
              <tr>
                {table.columns.map(({ key, label }) => (
                  <th key={key}>{label}</th>
                ))}
                <th aria-label="فتح" />
              </tr>
            </thead>
            <tbody>
              {table.rows.map((row, index) => {
                const target = recordTarget(source, row)
                return (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a result never changes
                  <tr key={index}>
                    {table.columns.map(({ key, money }) => (
                      <td key={key} dir="auto">
                        {typeof row[key] === 'number' ? (
                          <Value value={row[key]} money={money} />
                        ) : (
                          plainText(row[key]) || '—'
                        )}
                      </td>
                    ))}
                    <td>
                      {target?.entityId && (
                        <button
                          type="button"
                          className="k-pillbtn"
                          aria-label="فتح السجل"
                          onClick={() => navigateTo(target)}
                        >
                          فتح
                        </button>
                      )}
                    </td>
                  </tr>
                )
              })}
            </tbody>
          </table>
        </div>
      )}
      <div className="k-toolbar">
        <button
          type="button"
          className="k-btn quiet sm"
          onClick={() => downloadCsv(`KESTAV-${source.name}.csv`, resultCsv(source.title, view))}
        >
          <FileSpreadsheet className="i" />
          تصدير Excel
        </button>
        <button type="button" className="k-btn quiet sm" onClick={() => block.current && printElement(block.current)}>
          <Printer className="i" />
          طباعة
        </button>
      </div>
    </div>
  )
}

const Value = ({ value, money }: { value: number; money: boolean }) => (
  <span className="whitespace-nowrap">
    <bdi dir="ltr">{formatNumber(value)}</bdi>
    {money && <small> د.ع</small>}
  </span>
)

function Change({ kpi: { change, previous = 0, money } }: { kpi: ResultKpi }) {
  return (
    <dd className="change">
      {typeof change === 'number' ? (
        <span className={change < 0 ? 'is-down' : 'is-up'}>
          {change < 0 ? <ArrowDown className="i" /> : <ArrowUp className="i" />}
          {formatNumber(Math.abs(change))}%
        </span>
      ) : (
        'لا مقارنة'
      )}{' '}
      <span className="whitespace-nowrap">
        قبل: <Value value={previous} money={money} />
      </span>
    </dd>
  )
}

function Bars({ group: { title, items } }: { group: ResultBarGroup }) {
  const scale = Math.max(1, ...items.map(({ value }) => Math.abs(value)))
  return (
    <section className="bars" aria-label={title}>
      <h4>{title}</h4>
      {items.map(({ label, value, money }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a result never changes, and labels may repeat
        <div key={index}>
          <span className="k-cut" title={label}>
            {label}
          </span>
          <i>
            <b style={{ width: `${Math.round((Math.abs(value) / scale) * 100)}%` }} />
          </i>
          <Value value={value} money={money} />
        </div>
      ))}
    </section>
  )
}
