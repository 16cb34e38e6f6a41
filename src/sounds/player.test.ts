import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { SoundSettingsStore } from '../state/soundSettings'
import { requestSound, unlockAudio } from './player'
import { SoundRecipes } from './recipes'

/** The start pitches of the tones that were played, and the voices that were cut off. */
let pitches: number[]
let stopped: object[]

class FakeParam {
  value = 1
  setValueAtTime(): void {}
  exponentialRampToValueAtTime(): void {}
}
class FakeContext {
  state = 'running'
  async suspend() {
    this.state = 'suspended'
  }
  async resume() {
    this.state = 'running'
  }
  currentTime = 0
  destination = {}
  createGain() {
    return { gain: new FakeParam(), connect: (to: unknown) => to, disconnect: () => void stopped.push({}) }
  }
  createOscillator() {
    const frequency = { ...new FakeParam(), setValueAtTime: (hz: number) => void pitches.push(hz) }
    return {
      frequency: { ...frequency, exponentialRampToValueAtTime: () => {} },
      connect: (to: unknown) => to,
      start: () => {},
      stop: () => {},
    }
  }
}

// One clock for all tests: the player remembers when it last made a sound.
beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())
beforeEach(() => {
  pitches = []
  stopped = []
  vi.stubGlobal('document', { hidden: false })
  vi.stubGlobal('AudioContext', FakeContext)
})
afterEach(() => {
  vi.advanceTimersByTime(1_000)
  vi.unstubAllGlobals()
  SoundSettingsStore.setState(SoundSettingsStore.getInitialState())
})
const firstPitch = (name: keyof typeof SoundRecipes) => SoundRecipes[name][0]?.frequency

test('no sound before the first gesture', () => {
  requestSound('success')
  expect(pitches).toEqual([])
  unlockAudio()
  requestSound('success')
  expect(pitches[0]).toBe(firstPitch('success'))
})

test('of a click and what it causes only the last is heard', () => {
  requestSound('click')
  vi.advanceTimersByTime(10)
  requestSound('click')
  requestSound('typing')
  vi.advanceTimersByTime(34)
  expect(pitches).toEqual([firstPitch('typing')])
  vi.advanceTimersByTime(1)
  expect(pitches[1]).toBe(firstPitch('click'))
  vi.advanceTimersByTime(500)
  pitches = []
  requestSound('click')
  requestSound('error')
  vi.advanceTimersByTime(100)
  expect(pitches).toEqual(SoundRecipes.error.map(({ frequency }) => frequency))
})

test('switching sounds off silences what sounds and what waits', () => {
  requestSound('notify')
  requestSound('click')
  SoundSettingsStore.getState().update({ enabled: false })
  vi.advanceTimersByTime(100)
  expect(stopped).toHaveLength(1)
  expect(pitches).toHaveLength(SoundRecipes.notify.length)
})

test('the output rests when nothing sounds, and wakes for a notification', async () => {
  const suspended = vi.spyOn(FakeContext.prototype, 'suspend')
  const resumed = vi.spyOn(FakeContext.prototype, 'resume')
  requestSound('notify')
  await vi.advanceTimersByTimeAsync(9_000)
  expect(suspended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(suspended).toHaveBeenCalledOnce()
  pitches = []
  requestSound('notify')
  await vi.advanceTimersByTimeAsync(0)
  expect(resumed).toHaveBeenCalledOnce()
  expect(pitches).toHaveLength(SoundRecipes.notify.length)
})
