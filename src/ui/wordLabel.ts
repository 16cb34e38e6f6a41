/** The label of one of the server's words; a word that the table lacks is shown as it came. */
export const wordLabel = (labels: Readonly<Record<string, string>>, word: string): string =>
  // Own entries only: "constructor" is no label.
  (Object.hasOwn(labels, word) && labels[word]) || word
