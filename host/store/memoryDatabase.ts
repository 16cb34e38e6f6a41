import sqlite3InitModule, { type PreparedStatement, type Sqlite3Static, type SqlValue } from '@sqlite.org/sqlite-wasm'

export type { SqlValue }
export type Row = Record<string, SqlValue>

/** Room for the image to grow without moving. Reserved memory costs nothing until it is used. */
const RESERVED_BYTES = 64 * 1024 * 1024

/** An SQL database in memory, opened from an image in SQLite's file format and copied out as one. */
export class MemoryDatabase {
  private readonly db
  private readonly statements = new Map<string, PreparedStatement>()

  private constructor(
    private readonly sqlite: Sqlite3Static,
    image: Uint8Array | null,
  ) {
    const { capi, oo1, wasm } = sqlite
    const size = image?.length ?? 0
    const room = size + RESERVED_BYTES
    const pointer = wasm.alloc(room)
    if (image) wasm.heap8u().set(image, pointer)
    this.db = new oo1.DB(':memory:')
    const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE
    this.db.checkRc(capi.sqlite3_deserialize(this.db, 'main', pointer, size, room, flags))
    this.script('PRAGMA journal_mode = MEMORY')
  }

  /** Loads the engine, which then opens images at once. */
  static async engine(): Promise<(image: Uint8Array | null) => MemoryDatabase> {
    const sqlite = await sqlite3InitModule()
    return (image) => new MemoryDatabase(sqlite, image)
  }

  all(sql: string, params: SqlValue[]): Row[] {
    const statement = this.prepare(sql)
    try {
      if (params.length) statement.bind(params)
      const columns = statement.getColumnNames()
      const rows: Row[] = []
      while (statement.step()) {
        const row: Row = {}
        for (const [index, column] of columns.entries()) row[column] = statement.get(index) as SqlValue
        rows.push(row)
      }
      return rows
    } finally {
      statement.reset()
    }
  }

  run(sql: string, params: SqlValue[] = []): void {
    const statement = this.prepare(sql)
    try {
      if (params.length) statement.bind(params)
      statement.step()
    } finally {
      statement.reset()
    }
  }

  /** Several statements without parameters. */
  script(sql: string): void {
    this.db.exec(sql)
  }

  /** A copy of the whole image, in the place of one that is no longer needed if it fits there: new memory is slow. */
  image(spare?: Uint8Array | null): Uint8Array {
    const { capi, wasm } = this.sqlite
    const stack = wasm.pstack.pointer
    try {
      const sizePointer = wasm.pstack.alloc(8)
      const pointer = capi.sqlite3_serialize(this.db, 'main', sizePointer, capi.SQLITE_SERIALIZE_NOCOPY)
      const size = Number(wasm.peek(sizePointer, 'i64'))
      const buffer = spare && spare.buffer.byteLength >= size ? spare.buffer : new ArrayBuffer(Math.ceil(size * 1.125))
      const image = new Uint8Array(buffer, 0, size)
      image.set(wasm.heap8u().subarray(pointer, pointer + size))
      return image
    } finally {
      wasm.pstack.restore(stack)
    }
  }

  close(): void {
    for (const statement of this.statements.values()) statement.finalize()
    this.db.close()
  }

  private prepare(sql: string): PreparedStatement {
    let statement = this.statements.get(sql)
    if (!statement) {
      statement = this.db.prepare(sql)
      this.statements.set(sql, statement)
    }
    return statement
  }
}
