import { SoundSettingsStore } from '../state/soundSettings'
import type { SoundName } from './recipes'
import { synthesizeSound } from './synthesize'

const MAX_VOICES = 4
const VOICE_MS = 400
/** Long enough for the sound that the click causes (an opening window, an error) to take its place. */
const CLICK_DELAY_MS = 35
const CROWDED_MS = 65
const REPEATED_MS = 140
/** An output that runs costs processor time and keeps the computer's sound device awake, silent or not. */
const REST_AFTER_MS = 10_000
/** A sound that the output wakes up too slowly for would only puzzle. */
const LATE_MS = 300
const LIGHT_SOUNDS: SoundName[] = ['click', 'toggle', 'open', 'close']

let audioContext: AudioContext | undefined
let audioUnlocked = false
let restTimer: ReturnType<typeof setTimeout> | undefined
let waitingClick: ReturnType<typeof setTimeout> | undefined
/** The last sound other than typing. */
let lastSoundAt = Number.NEGATIVE_INFINITY
let lastSoundName: SoundName | undefined
let activeVoices: GainNode[] = []

const isSilent = () => {
  const { enabled, volume } = SoundSettingsStore.getState()
  return !enabled || volume === 0
}

/** To be called from a user gesture: the platform allows no sound before one. */
export function unlockAudio(): void {
  audioUnlocked = true
  if (isSilent() || typeof AudioContext === 'undefined') return
  try {
    audioContext ??= new AudioContext()
    if (audioContext.state === 'suspended') audioContext.resume().catch(() => {})
    restLater(audioContext)
  } catch {
    // No audio output: the interface stays quiet.
  }
}

function restLater(context: AudioContext): void {
  clearTimeout(restTimer)
  restTimer = setTimeout(() => context.suspend().catch(() => {}), REST_AFTER_MS)
}

/** A notification may come long after the last gesture, when the output rests. */
function playOnceAwake(context: AudioContext, name: SoundName): void {
  const askedAt = performance.now()
  context.resume().then(
    () => {
      if (context.state === 'running' && performance.now() - askedAt < LATE_MS) playSound(name)
    },
    () => {}, // No audio output: the interface stays quiet.
  )
}

/** Asks for an interface sound. Of a click and what it causes within a moment, only the last is heard. */
export function requestSound(name: SoundName): void {
  if (name === 'typing') {
    playSound(name)
    return
  }
  clearTimeout(waitingClick)
  if (name === 'click' || name === 'toggle') waitingClick = setTimeout(() => playSound(name), CLICK_DELAY_MS)
  else playSound(name)
}

/** Plays the sound at once, or nothing when it would come too close to the last one. */
function playSound(name: SoundName): void {
  const { typing, volume } = SoundSettingsStore.getState()
  if (!audioUnlocked || isSilent() || !audioContext || document.hidden) return
  if (name === 'typing' && !typing) return
  if (audioContext.state === 'suspended') playOnceAwake(audioContext, name)
  if (audioContext.state !== 'running') return
  if (name !== 'typing') {
    const now = performance.now()
    const pause = now - lastSoundAt
    if (pause < CROWDED_MS && LIGHT_SOUNDS.includes(name)) return
    if (pause < REPEATED_MS && name === lastSoundName) return
    lastSoundAt = now
    lastSoundName = name
  }
  restLater(audioContext)
  try {
    const voice = synthesizeSound(audioContext, name, volume)
    activeVoices.push(voice)
    if (activeVoices.length > MAX_VOICES) activeVoices.shift()?.disconnect()
    setTimeout(() => {
      activeVoices = activeVoices.filter((other) => other !== voice)
    }, VOICE_MS)
  } catch {
    // The audio output failed: a missing tone is no reason to trouble the user.
  }
}

SoundSettingsStore.subscribe(() => {
  if (!isSilent()) return
  clearTimeout(waitingClick)
  for (const voice of activeVoices) voice.disconnect()
  activeVoices = []
})
