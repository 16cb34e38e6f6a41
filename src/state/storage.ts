/** Small preference records in the page's local storage. A browser that refuses storage costs the preference only. */

/** The JSON value stored under the key, or undefined when there is none that can be read. */
export function readStored(key: string): unknown {
  try {
    const text = localStorage.getItem(key)
    // Not left to the parser: for each error the browser reads the whole program again, to say where it was thrown.
    return text === null ? undefined : JSON.parse(text)
  } catch {
    return undefined
  }
}

/** False when the browser refuses; what was to be kept then holds until the page closes. */
export function writeStored(key: string, value: unknown): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch {
    return false
  }
}
