/** What a close waits for, and the restore that keeps every other change out. */
export class Work {
  #running = 0
  restoring = false

  get isRunning(): boolean {
    return this.#running > 0
  }

  async count<T>(work: () => Promise<T>): Promise<T> {
    this.#running++
    try {
      return await work()
    } finally {
      this.#running--
    }
  }
}
