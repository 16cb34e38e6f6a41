import initSqlJs, { type Database, type SqlJsStatic, type SqlValue, type Statement } from 'sql.js'

export type { SqlValue }
export type Row = Record<string, SqlValue>

/** An SQL database in memory, opened from an image in SQLite's file format and copied out as one. */
export class MemoryDatabase {
  private readonly db: Database
  private readonly statements = new Map<string, Statement>()

  private constructor(sql: SqlJsStatic, image: Uint8Array | null) {
    // The engine copies an image by `slice`, which for a Buffer shares the memory: changes would get into the image.
    this.db = new sql.Database(image && new Uint8Array(image.buffer, image.byteOffset, image.byteLength))
    // The engine's file system is memory as well: what it would flush there does not outlive the process.
    this.run('PRAGMA journal_mode = MEMORY')
    this.run('PRAGMA synchronous = OFF')
    this.run('PRAGMA locking_mode = EXCLUSIVE')
    // Counts for a new database only. Larger pages make large images cheaper to copy.
    this.run('PRAGMA page_size = 8192')
  }

  /** Loads the engine, which then opens images at once. */
  static async engine(): Promise<(image: Uint8Array | null) => MemoryDatabase> {
    const sql = await initSqlJs()
    return (image) => new MemoryDatabase(sql, image)
  }

  all(sql: string, params: SqlValue[]): Row[] {
    const statement = this.prepare(sql)
    try {
      statement.bind(params)
      const columns = statement.getColumnNames()
      const rows: Row[] = []
      while (statement.step()) {
        const row: Row = {}
        for (const [index, value] of statement.get().entries()) row[columns[index] as string] = value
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
      statement.run(params)
    } finally {
      statement.reset()
    }
  }

  /** Several statements without parameters. */
  script(sql: string): void {
    this.db.run(sql)
  }

  /** Not inside a transaction. */
  image(): Uint8Array {
    return this.db.export()
  }

  close(): void {
    this.db.close()
  }

  private prepare(sql: string): Statement {
    let statement = this.statements.get(sql)
    if (!statement) {
      statement = this.db.prepare(sql)
      this.statements.set(sql, statement)
    }
    return statement
  }
}
