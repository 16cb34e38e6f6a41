/**
 * Whether a refusal ends a command for good. After a first attempt every clear no does. A repeat may follow an attempt
 * that has arrived: its no must deny that one, too. So it does where the server looks for the key first, and of a body
 * that is too large each time. Rights, for one, are looked at before the key.
 */
export function isRefusedForGood(status: number | undefined, isRepeat: boolean): boolean {
  if (status === undefined) return false
  if (isRepeat) return [400, 404, 409, 413, 422].includes(status)
  return status >= 400 && status < 500 && ![401, 408, 429].includes(status)
}
