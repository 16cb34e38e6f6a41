type ReadAgain = () => Promise<unknown>

const failedReads = new WeakMap<object, ReadAgain>()

/** Whoever shows this failure can offer another try, however far from the read he stands. */
export const offerAnotherTry = (failure: Error, readAgain: ReadAgain): void => void failedReads.set(failure, readAgain)

/** Repeats the read that has failed so. Other failures, such as those of writes, have nothing to repeat. */
export const anotherTryAfter = (failure: unknown): ReadAgain | undefined =>
  failure instanceof Error ? failedReads.get(failure) : undefined
