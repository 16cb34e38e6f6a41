import { SAMPLE_RATE, wavFile } from './wavFile'

const RECORDED_MS = 60_000
const ACCEPTED_SECONDS = 65

export type Recording = {
  stop(): void
  /** What was recorded, once it has ended; by then the microphone is free again. */
  ended: Promise<Blob>
}

/** Records the microphone until stopped, a minute at most. */
export async function startRecording(): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const release = () => {
    for (const track of stream.getTracks()) track.stop()
  }
  try {
    const recorder = new MediaRecorder(stream)
    const chunks: Blob[] = []
    recorder.addEventListener('dataavailable', ({ data }) => {
      if (data.size > 0) chunks.push(data)
    })
    const stop = () => {
      if (recorder.state !== 'inactive') recorder.stop()
    }
    const timer = setTimeout(stop, RECORDED_MS)
    const ended = new Promise<Blob>((resolve) => {
      recorder.addEventListener('stop', () => {
        clearTimeout(timer)
        release()
        resolve(new Blob(chunks, { type: recorder.mimeType }))
      })
    })
    recorder.start()
    return { stop, ended }
  } catch (error) {
    release()
    throw error
  }
}

/** A recording as the speech server takes it. */
export async function encodeWav(recording: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const decoder = new AudioContext()
  try {
    const sound = await decoder.decodeAudioData(await recording.arrayBuffer())
    if (sound.duration > ACCEPTED_SECONDS) throw new Error('التسجيل أطول من دقيقة')
    const renderer = new OfflineAudioContext(1, Math.ceil(sound.duration * SAMPLE_RATE), SAMPLE_RATE)
    const source = renderer.createBufferSource()
    source.buffer = sound
    source.connect(renderer.destination)
    source.start()
    return wavFile((await renderer.startRendering()).getChannelData(0))
  } finally {
    await decoder.close()
  }
}
