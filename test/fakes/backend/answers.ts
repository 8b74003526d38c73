import type { OutgoingHttpHeaders, ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'

/** A reply that writes itself. Other answers of a route are sent as JSON. */
export type Reply = (response: ServerResponse) => unknown

export const json =
  (body: unknown, status = 200, headers: OutgoingHttpHeaders = {}): Reply =>
  response =>
    response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body))

export const refuse = (status: number, detail: unknown, headers?: OutgoingHttpHeaders) =>
  json({ detail }, status, headers)

export const page =
  (html: string): Reply =>
  response =>
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(html)

/** A stream of server-sent events, one after the other as an engine writes them. */
export const events =
  (...list: unknown[]): Reply =>
  async response => {
    await writeEvents(response, list)
    response.end()
  }

/** The connection breaks: at once, or after these events. */
export const cut =
  (...list: unknown[]): Reply =>
  async response => {
    if (list.length > 0) await writeEvents(response, list)
    response.destroy()
  }

/** Sends nothing, or nothing after these events; the connection stays open. */
export const silence =
  (...list: unknown[]): Reply =>
  response =>
    list.length > 0 && writeEvents(response, list)

/** What goes wrong with a real backend, by name. */
export const failures = {
  expired: refuse(401, 'Token expired'),
  broken: refuse(503, 'Service unavailable'),
  cut: cut(),
  silent: silence(),
}

async function writeEvents(response: ServerResponse, list: unknown[]) {
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  for (const event of list) {
    response.write(`data: ${JSON.stringify(event)}\n\n`)
    await wait(5)
  }
}
