import { Content } from '../http/content'

type Value = string | number
export interface PrintedTable {
  columns: readonly string[]
  rows: readonly (readonly Value[])[]
}

export interface PrintedDocument {
  title: string
  /** Stands below the document before it, not on a sheet of its own. */
  follows?: boolean
  /** Label and value, shown above the table. */
  facts?: readonly (readonly [label: string, value: Value])[]
  table?: PrintedTable
  /** Shown in bold below the table. */
  totals?: readonly (readonly [label: string, value: Value])[]
}

/** Among Arabic words the "#" would move behind its number. */
const LEFT_TO_RIGHT = '\u200e'

const html = (value: Value) =>
  (typeof value === 'number' ? value.toLocaleString('en-US') : value.replace(/(?<=\s)#\d/g, `${LEFT_TO_RIGHT}$&`))
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')

const STYLE = `
body { font: 14px/1.6 "IBM Plex Sans Arabic", Tahoma, sans-serif; margin: 24px; color: #1f1b2e }
h1 { font-size: 20px; margin: 0 0 4px }
article + article:not(.follows) { break-before: page }
.follows { margin-top: 28px }
.follows h1 { font-size: 16px }
.follows table { font-size: 12px }
h1 { break-after: avoid }
tr { break-inside: avoid }
dl { display: grid; grid-template-columns: max-content 1fr; gap: 2px 16px; margin: 12px 0 }
dt { color: #6b6780 }
dd { margin: 0 }
table { width: 100%; border-collapse: collapse }
th, td { border-bottom: 1px solid #d9d6e4; padding: 6px 8px; text-align: start }
.totals { font-weight: 600 }`

function article(company: string, { title, follows, facts = [], table, totals = [] }: PrintedDocument) {
  const pairs = (values: typeof facts) =>
    values.map(([label, value]) => `<dt>${html(label)}</dt><dd><bdi>${html(value)}</bdi></dd>`).join('')
  const cells = (values: readonly Value[], tag: string) =>
    `<tr>${values.map((value) => `<${tag}><bdi>${html(value)}</bdi></${tag}>`).join('')}</tr>`
  const head = follows
    ? `<article class="follows"><h1>${html(title)}</h1>`
    : `<article><h1>${html(title)}</h1><div>${html(company)}</div>`
  return `${head}${facts.length ? `<dl>${pairs(facts)}</dl>` : ''}${
    table
      ? `<table><thead>${cells(table.columns, 'th')}</thead>${table.rows.map((row) => cells(row, 'td')).join('')}</table>`
      : ''
  }<dl class="totals">${pairs(totals)}</dl></article>`
}

/** Plain Arabic pages to be printed, one sheet for each document. */
export function printPage(company: { name: string }, ...documents: PrintedDocument[]) {
  return new Content(
    'text/html; charset=utf-8',
    `<!doctype html><html lang="ar" dir="rtl"><meta charset="utf-8"><title>${html(documents[0]?.title ?? '')}</title><style>${STYLE}</style>${documents.map((document) => article(company.name, document)).join('')}</html>`,
  )
}
