/**
 * Text as it is compared in a searchable choice: without diacritics, with the letters that are often mixed up as one. Other
 * searches fold letters in ways of their own, which they need.
 */
export const normalizeSelectText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[\u064b-\u065f\u0670]/g, '')
    .replace(/[أإآ]/g, 'ا')
    .replaceAll('ى', 'ي')
    .replaceAll('ة', 'ه')
    .trim()
