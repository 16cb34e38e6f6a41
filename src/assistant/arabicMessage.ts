/** What the user reads about a failure: only Arabic texts were written for him. */
export const arabicMessage = (error: unknown, otherwise: string): string =>
  error instanceof Error && /[\u0600-\u06ff]/.test(error.message) ? error.message : otherwise
