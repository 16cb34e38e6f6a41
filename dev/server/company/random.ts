/** Random choices that come out the same in every run. */
export class Random {
  private state: number

  /** Each name starts a sequence of its own, so that one part's choices don't depend on another's. */
  constructor(name: string) {
    this.state = 2166136261
    for (const letter of name) this.state = Math.imul(this.state ^ letter.charCodeAt(0), 16777619)
  }

  /** From 0 up to, but not including, 1. */
  fraction() {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }

  /** A whole number; both ends are possible. */
  between(low: number, high: number) {
    return low + Math.floor(this.fraction() * (high - low + 1))
  }

  chance(probability: number) {
    return this.fraction() < probability
  }

  pick<Item>(items: readonly Item[]): Item {
    if (!items.length) throw new Error('nothing to pick from')
    return items[this.between(0, items.length - 1)] as Item
  }

  /** Mostly the first items, seldom the last. */
  pickEarly<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.fraction() ** 2 * items.length)] as Item
  }

  digits(count: number) {
    return Array.from({ length: count }, () => this.between(0, 9)).join('')
  }

  uuid() {
    const hex = Array.from({ length: 32 }, () => this.between(0, 15).toString(16)).join('')
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20)}`
  }
}
