import { inflateRawSync } from 'node:zlib'
import { invalid } from '../http/refusal'
import type { UploadedFile } from '../http/request'

/** The first sheet of an uploaded spreadsheet, or a CSV file, as rows of texts. */
export function readSheet(file: UploadedFile | undefined): string[][] {
  if (!file) throw invalid('اختر ملف Excel أو CSV.')
  const bytes = Buffer.from(file.data)
  // Clients name every upload alike, so the type has to tell.
  const rows = file.type.includes('spreadsheetml') ? readWorkbook(bytes) : readCsv(bytes.toString('utf8'))
  return rows.filter((row) => row.some((cell) => cell.trim()))
}

function readWorkbook(bytes: Buffer) {
  try {
    return readXlsx(bytes)
  } catch {
    throw invalid('تعذّرت قراءة ملف Excel.')
  }
}

function readCsv(text: string): string[][] {
  const [firstLine = ''] = text.split('\n', 1)
  const separator = [',', ';', '\t'].find((sign) => firstLine.includes(sign)) ?? ','
  const rows: string[][] = [['']]
  let isQuoted = false
  const content = text.replace(/^\uFEFF/, '')
  for (let place = 0; place < content.length; place++) {
    const sign = content[place] ?? ''
    const row = rows[rows.length - 1] as string[]
    const add = (more: string) => {
      row[row.length - 1] += more
    }
    if (isQuoted) {
      if (sign !== '"') add(sign)
      else if (content[place + 1] === '"') add(content[++place] ?? '')
      else isQuoted = false
    } else if (sign === '"') isQuoted = true
    else if (sign === separator) row.push('')
    else if (sign === '\n') rows.push([''])
    else if (sign !== '\r') add(sign)
  }
  return rows
}

const plain = (xml: string) =>
  xml
    .replace(/<[^>]*>/g, '')
    .replace(
      /&(lt|gt|quot|apos);/g,
      (_entity, name: string) => ({ lt: '<', gt: '>', quot: '"', apos: "'" })[name] ?? '',
    )
    .replaceAll('&amp;', '&')

function readXlsx(bytes: Buffer): string[][] {
  const files = unzip(bytes)
  const sheet = [...files.keys()].filter((name) => /^xl\/(worksheets\/)?sheet\d*\.xml$/.test(name)).sort()[0]
  const shared = [...(files.get('xl/sharedStrings.xml')?.() ?? '').matchAll(/<si>(.*?)<\/si>/gs)].map(([, text]) =>
    plain(text ?? ''),
  )
  const rows = [...(files.get(sheet ?? '')?.() ?? '').matchAll(/<row[^>]*?(?:\/>|>(.*?)<\/row>)/gs)]
  if (!rows.length) throw new Error('a sheet without rows')
  return rows.map(([, cells = '']) => {
    const row: string[] = []
    for (const [, attributes = '', content = ''] of cells.matchAll(/<c\b([^>]*?)(?:\/>|>(.*?)<\/c>)/gs)) {
      // Empty cells may be left out, so each names its column: A, B … AA.
      const column = /\br="([A-Z]+)\d+"/.exec(attributes)?.[1]
      const place = column
        ? [...column].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
        : row.length
      while (row.length < place) row.push('')
      const text = plain(content)
      row[place] = /\bt="s"/.test(attributes) ? (shared[Number(text)] ?? '') : text
    }
    return row
  })
}

/** The files of a ZIP archive, each unpacked when it is asked for. */
function unzip(bytes: Buffer): Map<string, () => string> {
  const end = bytes.lastIndexOf(Buffer.from('504b0506', 'hex'))
  const files = new Map<string, () => string>()
  let entry = bytes.readUInt32LE(end + 16)
  for (let count = bytes.readUInt16LE(end + 10); count > 0; count--) {
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map((at) => bytes.readUInt16LE(entry + at)) as [
      number,
      number,
      number,
    ]
    const isPacked = bytes.readUInt16LE(entry + 10) === 8
    const size = bytes.readUInt32LE(entry + 20)
    const start = bytes.readUInt32LE(entry + 42)
    const name = bytes.toString('utf8', entry + 46, entry + 46 + nameLength)
    files.set(name, () => {
      const from = start + 30 + bytes.readUInt16LE(start + 26) + bytes.readUInt16LE(start + 28)
      const data = bytes.subarray(from, from + size)
      return (isPacked ? inflateRawSync(data) : data).toString('utf8')
    })
    entry += 46 + nameLength + extraLength + commentLength
  }
  return files
}

/** The rows under a heading line, each by the names that its columns are known under. */
export function readColumns(rows: string[][], known: Record<string, RegExp>) {
  const [headings = [], ...lines] = rows
  const names = headings.map(
    (heading) => Object.keys(known).find((name) => known[name]?.test(heading.trim())) ?? heading.trim(),
  )
  return lines.map((line) =>
    Object.fromEntries(names.flatMap((name, place) => (name ? [[name, (line[place] ?? '').trim()]] : []))),
  )
}
