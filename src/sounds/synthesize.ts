import { type SoundName, SoundRecipes, type ToneStep } from './recipes'

/** An exponential ramp cannot reach 0. */
const SILENCE = 0.00001
const ATTACK_S = 0.006
const TAIL_S = 0.008

/** Plays a recipe and returns its master gain: disconnecting it stops the sound. */
export function synthesizeSound(
  context: BaseAudioContext,
  name: SoundName,
  volume: number,
  start = context.currentTime,
): GainNode {
  const master = context.createGain()
  master.gain.value = Math.min(Math.max(volume / 100, 0), 1)
  master.connect(context.destination)
  const steps: ToneStep[] = SoundRecipes[name]
  let sounding = steps.length
  for (const step of steps) {
    playTone(context, master, step, start + step.at, () => {
      sounding -= 1
      if (sounding === 0) master.disconnect()
    })
  }
  return master
}

function playTone(
  context: BaseAudioContext,
  output: AudioNode,
  { frequency, end, length, gain }: ToneStep,
  start: number,
  onEnded: () => void,
): void {
  const tone = context.createOscillator()
  const level = context.createGain()
  tone.type = 'sine'
  tone.frequency.setValueAtTime(frequency, start)
  if (end !== undefined) tone.frequency.exponentialRampToValueAtTime(end, start + length)
  level.gain.setValueAtTime(SILENCE, start)
  level.gain.exponentialRampToValueAtTime(gain, start + ATTACK_S)
  level.gain.exponentialRampToValueAtTime(SILENCE, start + length)
  tone.connect(level).connect(output)
  tone.onended = () => {
    tone.disconnect()
    level.disconnect()
    onEnded()
  }
  tone.start(start)
  tone.stop(start + length + TAIL_S)
}
