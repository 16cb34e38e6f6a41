/** What a colour says: azure informs, violet is in hand, warning is under way or due; neutral is unknown. */
export const PILL_TONES = ['azure', 'violet', 'warning', 'success', 'danger', 'neutral'] as const
export type Tone = (typeof PILL_TONES)[number]
