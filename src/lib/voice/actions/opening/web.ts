/** Sites, addresses and searches, all of which open in the person's own browser. */

import { LOOPBACK_HOSTS } from '../../../backend/backendUrl'
import { validateExternalUrl } from '../../../base/text/webAddress'
import { isLoopbackHost } from '../../../browser/address'
import type { Desktop } from '../desktop'
import { readVoiceSelectedTextForAction } from '../finder/clipboard'
import { type Done, fail, rowOf } from '../outcome'
import { asText, cleanText, previewOf } from '../words'

type Sites = Record<string, [label: string, url: string]>

const VOICE_DESKTOP_SITE_URLS: Sites = {
  gmail: ['Gmail', 'https://mail.google.com/'],
  google_calendar: ['Google Calendar', 'https://calendar.google.com/'],
  google_drive: ['Google Drive', 'https://drive.google.com/'],
  github: ['GitHub', 'https://github.com/'],
  notion: ['Notion', 'https://www.notion.so/'],
  youtube: ['YouTube', 'https://www.youtube.com/'],
  chatgpt: ['ChatGPT', 'https://chatgpt.com/'],
  x: ['X', 'https://x.com/home'],
  google: ['Google', 'https://www.google.com/'],
}

const VOICE_DESKTOP_DASHBOARD_URLS = {
  stripe: ['Stripe dashboard', 'https://dashboard.stripe.com/dashboard'],
  google_ads: ['Google Ads', 'https://ads.google.com/aw/overview'],
} satisfies Sites

export const openVoiceSite = (desktop: Desktop, target: string) =>
  open(desktop, ...rowOf(VOICE_DESKTOP_SITE_URLS, target, 'Unknown site.'))

export const openVoiceDashboard = (desktop: Desktop, name: keyof typeof VOICE_DESKTOP_DASHBOARD_URLS) =>
  open(desktop, ...VOICE_DESKTOP_DASHBOARD_URLS[name])

export function openVoiceUrl(desktop: Desktop, value: unknown): Promise<Done> {
  const url = normalizeVoiceUrl(value) ?? fail('Unsupported URL.')
  return open(desktop, url, url)
}

export async function openVoiceClipboardUrl(desktop: Desktop): Promise<Done> {
  const url =
    addressAtStart(await desktop.clipboard.readText()) ?? fail('Clipboard does not contain a supported URL.')
  return { ...(await open(desktop, `clipboard URL ${url}`, url)), observed: { url } }
}

export async function openVoiceSelectedUrl(desktop: Desktop): Promise<Done> {
  const selected = await readVoiceSelectedTextForAction(desktop).catch(() => '')
  const url = addressAtStart(selected) ?? fail('Selected text does not contain a supported URL.')
  return { ...(await open(desktop, `selected URL ${url}`, url)), observed: { url } }
}

export async function searchVoiceWeb({ openOrdinaryExternal }: Desktop, words: unknown) {
  const query = cleanText(words, 180) || fail('Missing search query.')
  const url = `https://www.google.com/search?q=${asUrlPart(query)}`
  await openOrdinaryExternal(url)
  return { message: `Searched the web for ${query}.`, url, query }
}

export async function searchVoiceClipboardWeb(desktop: Desktop): Promise<Done> {
  const text = cleanText(await desktop.clipboard.readText()) || fail('Clipboard is empty.')
  return searchFor(desktop, text, 'clipboard', 'Searched the web for clipboard text.')
}

export const searchVoiceSelectedWeb = async (desktop: Desktop): Promise<Done> =>
  searchFor(
    desktop,
    await readVoiceSelectedTextForAction(desktop),
    'selection',
    'Searched the web for selected text.',
  )

/** A cut may have left half an emoji, which can't be encoded. */
export const asUrlPart = (text: string): string => encodeURIComponent(text.replace(/\p{Surrogate}/gu, ''))

/** Null for what is no web address. One that is too long is never cut, as it would lead elsewhere. */
export function normalizeVoiceUrl(value: unknown): string | null {
  const text = asText(value).trim()
  if (/\s/.test(text)) return null
  // Development servers speak plain http.
  const scheme = isLoopbackHost(text) ? 'http' : 'https'
  const link = validateExternalUrl(/^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `${scheme}://${text}`)
  if (!link) return null
  const { protocol, username, password, hostname } = new URL(link)
  const isHost =
    LOOPBACK_HOSTS.includes(hostname) || (hostname.includes('.') && /^[a-z\d.-]+$/.test(hostname))
  return /^https?:$/.test(protocol) && !username && !password && isHost ? link : null
}

const addressAtStart = (text: string) => normalizeVoiceUrl(text.trim().split(/\s/, 1)[0])

async function open({ openOrdinaryExternal }: Desktop, label: string, url: string): Promise<Done> {
  await openOrdinaryExternal(url)
  return { message: `Opened ${label}.`, url }
}

async function searchFor(desktop: Desktop, text: string, source: string, message: string): Promise<Done> {
  const { url, query } = await searchVoiceWeb(desktop, text)
  return { message, url, query, observed: { source, query, preview: previewOf(query) } }
}
