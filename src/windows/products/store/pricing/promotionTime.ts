/** What a date-and-time field holds, by the computer's own clock, as the server takes it: UTC without a zone letter. */
export const promotionTime = (local: string): string => new Date(local).toISOString().slice(0, 19)
