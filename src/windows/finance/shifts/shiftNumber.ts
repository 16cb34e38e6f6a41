export const shiftNumber = ({ id }: { id: number }): string => `CS-${id}`
