import type { z } from 'zod'
import { type ApiRequest, apiRequest } from '../request'

type Limit = Pick<ApiRequest, 'timeoutMs'>

/** Asks the server; the answer is the checked reply. */
export const get = <Data>(path: string, reply: z.ZodType<Data>, query?: ApiRequest['query'], limit?: Limit) =>
  apiRequest({ method: 'GET', path, query, ...limit }, reply)

/** Has the server change something. Without a body none is sent, which differs from an empty one. */
export const post = <Data>(path: string, reply: z.ZodType<Data>, body?: ApiRequest['body'], limit?: Limit) =>
  apiRequest({ method: 'POST', path, body, ...limit }, reply)

/** A question that needs a body, such as a long list: what the user is typing stays unsaved. */
export const ask = <Data>(path: string, reply: z.ZodType<Data>, body: ApiRequest['body']) =>
  apiRequest({ method: 'POST', path, body, saves: false }, reply)
