import { type RefObject, useEffect, useState } from 'react'
import { useStable } from '../../../ui/useStable'
import { createSight, nativeReader, type ReadPicture } from './cameraCodes'

const PAUSE_MS = 250

const MESSAGES = {
  unavailable: 'المسح بالكاميرا غير متاح هنا؛ استخدم قارئ الباركود أو البحث',
  refused: 'إذن الكاميرا مرفوض؛ راجع إذن التطبيق وخصوصية الكاميرا في Windows أو استخدم قارئ الباركود',
  notStarted: 'تعذر تشغيل مسح الكاميرا على هذا الجهاز؛ استخدم قارئ الباركود أو البحث',
  broken: 'تعذر قراءة الكاميرا؛ أعد فتح المسح أو استخدم البحث',
  hidden: 'توقف المسح عند مغادرة الصفحة؛ أغلق الكاميرا وأعد فتحها عند الرجوع',
}

const cameraAvailable = () => window.isSecureContext && Boolean(navigator.mediaDevices?.getUserMedia)

/** While open, shows the camera in the video and gives each code that comes into view. Answers why it can't. */
export function useCameraCodes(
  video: RefObject<HTMLVideoElement | null>,
  open: boolean,
  onRead: (code: string) => void,
) {
  const read = useStable(onRead)
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    if (!open) return
    setError(null)
    if (!cameraAvailable()) return setError(MESSAGES.unavailable)

    const run = startCamera(video.current as HTMLVideoElement, read, setError)
    const leave = () => {
      if (!document.hidden) return
      run.stop()
      setError(MESSAGES.hidden)
    }
    document.addEventListener('visibilitychange', leave)
    return () => {
      document.removeEventListener('visibilitychange', leave)
      run.stop()
    }
  }, [open, video, read])
  return error
}

function startCamera(video: HTMLVideoElement, onRead: (code: string) => void, onError: (message: string) => void) {
  const isNew = createSight()
  let stopped = false
  let stream: MediaStream | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let frame = 0

  function stop() {
    stopped = true
    for (const track of stream?.getTracks() ?? []) track.stop()
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
  function fail(message: string) {
    if (stopped) return
    stop()
    onError(message)
  }

  async function look(readPicture: ReadPicture) {
    if (stopped) return
    if (video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) {
      const code = await readPicture(video)
      if (stopped) return
      if (isNew(code, performance.now()) && code) onRead(code)
    }
    timer = setTimeout(() => {
      frame = requestAnimationFrame(() => {
        look(readPicture).catch(() => fail(MESSAGES.broken))
      })
    }, PAUSE_MS)
  }

  async function start() {
    const native = await nativeReader()
    const opened = await navigator.mediaDevices.getUserMedia({ video: { facingMode: { ideal: 'environment' } } })
    stream = opened
    // The user may have closed the sheet while being asked for the permission.
    if (stopped) return stop()
    video.srcObject = opened
    await video.play()
    await look(native ?? (await import('./codeDecoder')).createDecoder())
  }
  start().catch((error: unknown) => {
    const isRefused = error instanceof DOMException && error.name === 'NotAllowedError'
    fail(isRefused ? MESSAGES.refused : MESSAGES.notStarted)
  })
  return { stop }
}
