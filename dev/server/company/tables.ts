import { notFound } from '../http/refusal'

/** Records of one kind, in the order in which they were added, found by their id. */
export class Table<Row extends { id: number }> {
  readonly rows: Row[] = []
  private readonly byId = new Map<number, Row>()

  constructor(private nextId = 1) {}

  add(fields: Omit<Row, 'id'>): Row {
    const row = { id: this.nextId++, ...fields } as Row
    this.rows.push(row)
    this.byId.set(row.id, row)
    return row
  }

  find(id: number | null | undefined) {
    return id == null ? undefined : this.byId.get(id)
  }

  /** The record, or the answer 404. */
  get(id: number | null | undefined, missing?: string): Row {
    const row = this.find(id)
    if (!row) throw notFound(missing)
    return row
  }

  remove(id: number) {
    const row = this.get(id)
    this.byId.delete(id)
    this.rows.splice(this.rows.indexOf(row), 1)
  }
}
