/** One sine tone of an interface sound. Pitches in Hz, times in seconds, gain before the master volume. */
export type ToneStep = {
  frequency: number
  /** The pitch to which the tone glides. */
  end?: number
  /** The start, counted from the start of the sound. */
  at: number
  length: number
  gain: number
}

export const SoundRecipes = {
  typing: [{ frequency: 720, end: 320, at: 0, length: 0.028, gain: 0.045 }],
  click: [
    { frequency: 920, end: 460, at: 0, length: 0.055, gain: 0.15 },
    { frequency: 1840, end: 1200, at: 0, length: 0.025, gain: 0.025 },
  ],
  toggle: [{ frequency: 740, end: 1046, at: 0, length: 0.065, gain: 0.13 }],
  open: [
    { frequency: 392, end: 523, at: 0, length: 0.1, gain: 0.11 },
    { frequency: 784, end: 1046, at: 0.012, length: 0.09, gain: 0.035 },
  ],
  close: [{ frequency: 523, end: 330, at: 0, length: 0.085, gain: 0.1 }],
  success: [
    { frequency: 659, at: 0, length: 0.16, gain: 0.12 },
    { frequency: 988, at: 0.07, length: 0.2, gain: 0.09 },
    { frequency: 1976, at: 0.075, length: 0.13, gain: 0.022 },
  ],
  error: [
    { frequency: 440, at: 0, length: 0.13, gain: 0.12 },
    { frequency: 349, at: 0.09, length: 0.17, gain: 0.1 },
  ],
  warning: [
    { frequency: 587, at: 0, length: 0.12, gain: 0.1 },
    { frequency: 587, at: 0.15, length: 0.15, gain: 0.075 },
  ],
  notify: [
    { frequency: 784, at: 0, length: 0.17, gain: 0.08 },
    { frequency: 1175, at: 0.085, length: 0.21, gain: 0.075 },
  ],
  scan: [
    { frequency: 1046, at: 0, length: 0.07, gain: 0.12 },
    { frequency: 1568, at: 0.045, length: 0.11, gain: 0.07 },
  ],
} satisfies Record<string, ToneStep[]>
export type SoundName = keyof typeof SoundRecipes
