import { useState } from 'react'
import { messageForUsers } from '../../api/errors'

/** One action of the host at a time, and the line of text that says what became of it. */
export function useHostAction(failureText: string) {
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState('')
  async function run(action: () => Promise<string>) {
    setBusy(true)
    setMessage('')
    try {
      setMessage(await action())
    } catch (error) {
      setMessage(messageForUsers(error, failureText))
    }
    setBusy(false)
  }
  return { busy, message, run }
}
