import { Refusal } from './failures'

/** Nothing was sent: somebody else has changed these records since the user chose them. */
export class Overtaken<Row> extends Refusal {
  constructor(
    message: string,
    /** As they are now. */
    readonly rows: readonly Row[],
  ) {
    super(message)
  }
}

type News<Row> = {
  /** What has happened to a record since it was chosen, in a few words; null for nothing that matters here. */
  of: (now: Row) => string | null
  /** What the user reads, given the numbers of the records with their news. */
  says: (changed: string) => string
}

/**
 * The server changes whatever it is named, also what a colleague has just changed. So what the user has chosen is read
 * once more with `newestOf` right before it is sent, and he hears the news in place of acting on what he saw.
 */
export function refuseOvertaken<Row extends { id: number }>(newest: readonly Row[], news: News<Row>): void {
  const changed = newest.filter((row) => news.of(row) !== null)
  if (changed.length === 0) return
  throw new Overtaken(news.says(changed.map((row) => `#${row.id} ${news.of(row)}`).join('، ')), changed)
}
