import { useRef } from 'react'

/**
 * Keeps what was sent under a key: a repeat is the same to the letter, also after midnight or when what the body is made
 * from has been read again. The server would refuse another body under a key that it knows.
 */
export function useKeyedCommand<Body>() {
  const sent = useRef<{ key: string; body: Body } | null>(null)
  return (key: string, build: () => Body): Body => {
    if (sent.current?.key !== key) sent.current = { key, body: build() }
    return sent.current.body
  }
}
