/** Runs in the page's world before its own scripts and puts the bridge on their global scope. */
export default function exposeBridge({ name, operations, events, byteMark }) {
  if (window !== window.top) return
  const { port1: port, port2 } = new MessageChannel()
  dispatchEvent(new MessageEvent('desktop-port', { ports: [port2] }))

  const calls = new Map()
  const listeners = new Map()
  let lastCall = 0

  /** Every call settles: with the host's answer, or with an error that carries the host's text. */
  const send = (message) =>
    new Promise((resolve, reject) => {
      const id = ++lastCall
      port.postMessage(JSON.stringify({ id, ...message }, pack))
      calls.set(id, { resolve, reject })
    })

  port.onmessage = ({ data }) => {
    const { id, event, value, error } = data.includes(byteMark) ? JSON.parse(data, unpackBytes) : JSON.parse(data)
    if (event) {
      for (const { listener } of [...(listeners.get(event) ?? [])]) listener(value)
      return
    }
    const { resolve, reject } = calls.get(id)
    calls.delete(id)
    if (error === undefined) resolve(value)
    else reject(new Error(error))
  }

  function pack(_, value) {
    if (value instanceof Uint8Array) return { [byteMark]: toBase64(value) }
    // JSON would make a plain null of it, which passes for a value.
    return typeof value === 'number' && !Number.isFinite(value) ? { [byteMark]: null } : value
  }
  function unpackBytes(_, value) {
    const text = value?.[byteMark]
    return text === undefined ? value : fromBase64(text)
  }
  // Older browsers lack both of these conversions.
  const fromBase64 = (text) =>
    Uint8Array.fromBase64?.(text) ?? Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
  function toBase64(bytes) {
    if (bytes.toBase64) return bytes.toBase64()
    let text = ''
    // A function takes only so many arguments.
    for (let at = 0; at < bytes.length; at += 32_768) text += String.fromCharCode(...bytes.subarray(at, at + 32_768))
    return btoa(text)
  }

  const operation = (group, method, { fields }) =>
    fields
      ? (...values) =>
          send({ group, method, argument: Object.fromEntries(fields.map((field, i) => [field, values[i]])) })
      : (argument) => send({ group, method, argument })

  const subscription = (group, method) => (listener) => {
    const event = `${group}.${method}`
    const entry = { listener }
    if (!listeners.has(event)) listeners.set(event, new Set())
    listeners.get(event).add(entry)
    return () => void listeners.get(event).delete(entry)
  }

  const bridge = {}
  for (const group of new Set([...Object.keys(operations), ...Object.keys(events)])) {
    bridge[group] = Object.freeze({
      ...Object.fromEntries(
        Object.entries(operations[group] ?? {}).map(([method, options]) => [method, operation(group, method, options)]),
      ),
      ...Object.fromEntries((events[group] ?? []).map((method) => [method, subscription(group, method)])),
    })
  }
  Object.defineProperty(globalThis, name, { value: Object.freeze(bridge), enumerable: true })

  const devices = globalThis.MediaDevices?.prototype
  if (devices) {
    const { getUserMedia } = devices
    devices.getUserMedia = async function (constraints) {
      if (!(await send({ media: true }))) throw new DOMException('Permission denied', 'NotAllowedError')
      return getUserMedia.call(this, constraints)
    }
  }
}
