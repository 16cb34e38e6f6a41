import { config } from 'zod'

// The page may not make programs of texts. Trying to costs every start, and the browser reports it.
config({ jitless: true })
