/** The model only names what to open. This code finds it, opens it and replies, without a shell. */
import type { Machine } from '../../base/machine'
import { runBufferedCommand } from '../../base/process/runBufferedCommand'
import { isFileName } from '../../base/text/fileName'
import type { InstalledApp } from './installedApps'

const OPEN_TIMEOUT_MS = 10_000

export type OpenTarget =
  | ({ kind: 'app' } & InstalledApp)
  | { kind: 'url'; url: string; label: string }
  | { kind: 'none'; label: string }

export function resolveOpenTarget(target: string, apps: InstalledApp[]): OpenTarget {
  const label = target.replace(/^["'`\s]+|["'`.\s]+$/g, '').slice(0, 120)
  const wanted = label
    .toLowerCase()
    .replace(/^the |[ .]app$/g, '')
    .trim()
  const app = wanted ? findApp(wanted, apps) : undefined
  if (app) return { kind: 'app', ...app }
  const url = /^\S*\.\S*$/.test(wanted) ? webAddress(label) : undefined
  return url ? { kind: 'url', url, label: label.replace(/^https?:\/\/|\/$/gi, '') } : { kind: 'none', label }
}

export async function openOnMac(machine: Machine, target: OpenTarget): Promise<void> {
  if (target.kind === 'none') throw new Error('nothing to open')
  const args = target.kind === 'app' ? ['-a', target.path] : [target.url]
  const { ok } = await runBufferedCommand(machine.program('open'), args, { timeoutMs: OPEN_TIMEOUT_MS })
  if (!ok) throw new Error('open failed')
}

export function openReply(target: OpenTarget, ok: boolean): string {
  if (target.kind === 'none') return `I couldn't find an app called ${target.label} on this Mac.`
  const name = target.kind === 'app' ? target.name : target.label
  if (!ok) return `I tried to open ${name} but your Mac said no.`
  return target.kind === 'url' ? `Opened ${name} in your browser.` : `Opened ${name}.`
}

function findApp(wanted: string, apps: InstalledApp[]): InstalledApp | undefined {
  const startsWord = (name: string) =>
    name.split('').some((_, at) => name.startsWith(wanted, at) && !/[a-z0-9]/.test(name.charAt(at - 1)))
  const tiers = [
    (name: string) => name === wanted,
    (name: string) => wanted.length >= 2 && startsWord(name),
    (name: string) => wanted.length >= 3 && name.includes(wanted),
  ]
  const shortestFirst = apps.toSorted((one, other) => one.name.length - other.name.length)
  return tiers.flatMap(matches => shortestFirst.filter(({ name }) => matches(name.toLowerCase()))).at(0)
}

function webAddress(label: string): string | undefined {
  const address = /^[a-z][a-z0-9+.-]*:\/\//i.test(label) ? label : `https://${label}`
  if (isFileName(label) || !URL.canParse(address)) return undefined
  const { protocol, username, hostname, href } = new URL(address)
  // An email address doesn't mean the site after its @.
  const isSite = /^https?:$/.test(protocol) && username === '' && /\.[a-z]{2,}$/.test(hostname)
  return isSite ? href : undefined
}
