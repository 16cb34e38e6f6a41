import { useCallback, useLayoutEffect, useRef } from 'react'

/** A function that keeps its identity and does what the latest one given would do. Not to be called while drawing. */
export function useStable<Arguments extends unknown[], Result>(latest: (...args: Arguments) => Result) {
  const current = useRef(latest)
  useLayoutEffect(() => {
    current.current = latest
  })
  return useCallback((...args: Arguments): Result => current.current(...args), [])
}
