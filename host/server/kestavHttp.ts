import type { ExchangeOptions } from '../../platform/types'
import { type KestavForm, type KestavRequest, type KestavResponse, onlyReads } from '../../shared/ipc'
import { SIGN_IN_PATH } from '../offline/offlineContext'
import { getServerUrl } from '../system/config'
import { desktop } from '../system/desktop'
import {
  buildRequestUrl,
  classifyResponse,
  clientHeaders,
  encodeMultipart,
  failure,
  requestHeaders,
  serverPage,
} from './httpCore'

const DEFAULT_TIMEOUT_MS = 20_000
const FORM_TIMEOUT_MS = 60_000
const IMAGE_TIMEOUT_MS = 20_000

/**
 * Sends one request to the configured server. Never throws.
 * With `expectedServer` nothing reaches another server, should the address have changed since the caller decided.
 */
export async function sendKestavNetworkRequest(
  request: KestavRequest,
  expectedServer?: string,
): Promise<KestavResponse> {
  const server = await getServerUrl()
  if (!server) return { ok: false, failure: 'not_configured' }
  if (expectedServer !== undefined && expectedServer !== server) {
    return { ok: false, failure: 'unauthenticated', detail: 'تغيّر خادم KESTAV؛ لم تُرسل العملية.' }
  }
  return exchange(request.method, buildRequestUrl(server, request), request.path, {
    headers: requestHeaders(request),
    body: request.body === undefined ? undefined : Buffer.from(JSON.stringify(request.body)),
    timeoutMs: request.timeoutMs ?? DEFAULT_TIMEOUT_MS,
    startsSession: request.path === SIGN_IN_PATH,
    changesNothing: onlyReads(request),
  })
}

/** Sends an upload straight to the server. Never throws. */
export async function sendKestavForm(form: KestavForm): Promise<KestavResponse> {
  const server = await getServerUrl()
  if (!server) return { ok: false, failure: 'not_configured' }
  const { body, contentType } = encodeMultipart(form)
  return exchange('POST', buildRequestUrl(server, { path: form.path }), form.path, {
    headers: { ...clientHeaders(), 'Content-Type': contentType },
    body,
    timeoutMs: form.timeoutMs ?? FORM_TIMEOUT_MS,
  })
}

async function exchange(
  method: string,
  url: string,
  path: string,
  options: Omit<ExchangeOptions, 'method'>,
): Promise<KestavResponse> {
  const started = Date.now()
  const response = await desktop()
    .session.request(url, { method, ...options })
    .then(classifyResponse)
    .catch(failure)
  logRequest(method, path, response, started)
  return response
}

function logRequest(method: string, path: string, response: KestavResponse, started: number): void {
  if (PACKAGED) return
  const outcome = response.ok ? response.status : [response.failure, response.status].filter(Boolean).join(' ')
  console.log(`[kestav] ${method} ${path} → ${outcome} (${Date.now() - started}ms)`)
}

/** A server image, or none. Transport errors and time-outs are thrown. */
export async function fetchKestavImage(path: string): Promise<{ type: string; data: Uint8Array } | null> {
  const server = await getServerUrl()
  if (!server) return null
  const { status, contentType, body } = await desktop().session.request(serverPage(server, path).href, {
    method: 'GET',
    timeoutMs: IMAGE_TIMEOUT_MS,
  })
  return status === 200 && contentType?.startsWith('image/') ? { type: contentType, data: body } : null
}
