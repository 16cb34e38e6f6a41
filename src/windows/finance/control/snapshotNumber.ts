export const snapshotNumber = ({ id }: { id: number }): string => `FC-${id}`
