import { type RefObject, useEffect, useRef, useState } from 'react'
import { desktopBridge } from '../../api/bridge'
import { toast } from '../../state/toasts'
import { arabicMessage } from '../arabicMessage'
import { encodeWav, type Recording, startRecording } from './recording'

type Phase = 'idle' | 'starting' | 'recording' | 'preparing'

/** Turns speech into text on the user's own speech server. `onText` gets what was heard. */
export function useDictation(isGone: RefObject<boolean>, onText: (text: string) => void) {
  const [phase, setPhase] = useState<Phase>('idle')
  const recording = useRef<Recording>(null)
  const transcribing = useRef(false)
  useEffect(
    () => () => {
      recording.current?.stop()
      // It would hold up every question for minutes, with no button left to stop it.
      if (transcribing.current)
        desktopBridge()
          .assistant.cancel()
          .catch(() => {})
    },
    [],
  )

  async function dictate() {
    setPhase('starting')
    try {
      recording.current = await startRecording()
    } catch (error) {
      setPhase('idle')
      if (!isGone.current) toast.error(arabicMessage(error, 'تعذر تشغيل الميكروفون'))
      return
    }
    if (isGone.current) return recording.current.stop()
    setPhase('recording')
    const sound = await recording.current.ended
    recording.current = null
    if (isGone.current) return
    setPhase('preparing')
    try {
      const data = await encodeWav(sound)
      if (isGone.current) return
      transcribing.current = true
      const text = await desktopBridge().assistant.transcribe({ data, type: 'audio/wav' })
      if (!isGone.current && text) onText(text)
    } catch (error) {
      if (!isGone.current) toast.error(arabicMessage(error, 'تعذر تفريغ الصوت محلياً'))
    } finally {
      transcribing.current = false
      setPhase('idle')
    }
  }

  return { phase, dictate, stop: () => recording.current?.stop() }
}
