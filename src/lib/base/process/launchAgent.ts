/** A job that macOS starts on an interval, with the application open or closed: its property list, and the calls to launchd. */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { readTextOrEmpty } from '../files/fileProbes'

const LAUNCHCTL_TIMEOUT_MS = 15_000

export interface LaunchAgent {
  label: string
  programArguments: string[]
  environment?: Record<string, string>
  intervalMinutes: number
  runAtLoad: boolean
  home: string
}

/** What an installed file says. */
export interface InstalledLaunchAgent {
  plist: string
  /** Every text value, in the order of the file. */
  strings: string[]
  /** What its Node.js runs. */
  script: string | undefined
  /** The argument that follows an option. */
  valueAfter(option: string): string | undefined
  intervalMinutes: number | null
  runAtLoad: boolean
}

export interface LaunchctlResult {
  ok: boolean
  /** Null when it couldn't run or took too long. */
  status: number | null
  stdout: string
  stderr: string
}

export type Launchctl = ReturnType<typeof createLaunchctl>

export const launchAgentsFolder = (home: string): string => join(home, 'Library/LaunchAgents')

export const launchAgentPath = (home: string, label: string): string =>
  join(launchAgentsFolder(home), `${label}.plist`)

/** launchd opens them itself, and is let into no project in Documents or on another disk. It works in the home folder too. */
export function launchAgentLogs(home: string, label: string) {
  const log = (stream: string) => join(home, 'Library/Logs/Nuvro', `${label}.${stream}.log`)
  return { out: log('out'), error: log('err') }
}

/** Any name as a part of a label. */
export const agentSlugPart = (name: string, otherwise: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 42) || otherwise

/** Tells two folders of one name apart in a label (djb2). Installed agents are found by it, so it must not change. */
export function hashString(text: string): string {
  let hash = 5381
  for (const character of text) hash = (hash * 33 + character.charCodeAt(0)) >>> 0
  return hash.toString(36).slice(0, 6)
}

/** Homebrew removes a version's folder with the next one, perhaps long before the application starts again. Its link stays. */
export const lastingProgram = (path: string): string => path.replace(/\/Cellar\/([^/]+)\/[^/]+\//, '/opt/$1/')

export function launchAgentPlist(agent: LaunchAgent): string {
  const { label, environment, intervalMinutes, runAtLoad, home } = agent
  const [program = '', ...rest] = agent.programArguments
  const programArguments = [lastingProgram(program), ...rest]
  const logs = launchAgentLogs(home, label)
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
    '<plist version="1.0">',
    ...nested('dict', [
      ...entry('Label', string(label)),
      ...entry('ProgramArguments', ...nested('array', programArguments.map(string))),
      ...(environment ? entry('EnvironmentVariables', ...textsIn(environment)) : []),
      ...entry('StartInterval', `<integer>${Math.max(60, Math.round(intervalMinutes * 60))}</integer>`),
      ...entry('RunAtLoad', `<${runAtLoad}/>`),
      ...entry('StandardOutPath', string(logs.out)),
      ...entry('StandardErrorPath', string(logs.error)),
      ...entry('WorkingDirectory', string(home)),
    ]),
    '</plist>\n',
  ].join('\n')
}

const string = (text: string) => `<string>${plistEscape(text)}</string>`
const entry = (key: string, ...value: string[]) => [`<key>${plistEscape(key)}</key>`, ...value]
const nested = (tag: string, lines: string[]) => [`<${tag}>`, ...lines.map(line => `  ${line}`), `</${tag}>`]
const textsIn = (values: Record<string, string>) =>
  nested(
    'dict',
    Object.entries(values).flatMap(([name, value]) => entry(name, string(value))),
  )

/** Null when there is no file, or nothing in it can be read. */
export async function readLaunchAgent(path: string): Promise<InstalledLaunchAgent | null> {
  const plist = await readTextOrEmpty(path)
  if (!plist) return null
  const strings = [...plist.matchAll(/<string>(.*?)<\/string>/g)].map(([, value = '']) =>
    plistUnescape(value),
  )
  const seconds = Number(/<key>StartInterval<\/key>\s*<integer>(\d+)</.exec(plist)?.[1])
  return {
    plist,
    strings,
    // After the label and the program.
    script: strings[2],
    valueAfter: option => (strings.includes(option) ? strings[strings.indexOf(option) + 1] : undefined),
    intervalMinutes: seconds / 60 || null,
    runAtLoad: /<key>RunAtLoad<\/key>\s*<true\s*\/>/.test(plist),
  }
}

export interface AgentRuntime {
  nodeBin: string
  script: string
  environment: Record<string, string>
}

/** The plist as it would be installed today. */
export function renewedPlist(plist: string, { nodeBin, script, environment }: AgentRuntime): string {
  return plist
    .replace(
      /(<key>ProgramArguments<\/key>\s*<array>\s*<string>)[^<]*(<\/string>\s*<string>)[^<]*/,
      (_, start, between) => start + plistEscape(lastingProgram(nodeBin)) + between + plistEscape(script),
    )
    .replace(/(<key>EnvironmentVariables<\/key>\s*)(<dict>.*?<\/dict>)/s, (_, start, written) => {
      const variables = [...written.matchAll(/<key>(.*?)<\/key>\s*<string>(.*?)<\/string>/g)]
      const before = Object.fromEntries(variables.map(([, name, value]) => [name, plistUnescape(value)]))
      return start + textsIn({ ...before, ...environment, ...widerPath(before, environment) }).join('\n  ')
    })
}

/** The application may have been started from a place that knows fewer folders. */
function widerPath(before: Record<string, string>, { PATH }: Record<string, string>) {
  const known = before.PATH?.split(':')
  return known && PATH?.split(':').every(folder => known.includes(folder)) ? { PATH: before.PATH } : {}
}

/** None of its calls rejects. */
export function createLaunchctl(program: string) {
  const domain = `gui/${process.getuid?.()}`

  const call = (...args: string[]) =>
    new Promise<LaunchctlResult>(resolve => {
      const limit = { timeout: LAUNCHCTL_TIMEOUT_MS, killSignal: 'SIGKILL' } as const
      execFile(program, args, limit, (error, stdout, stderr) => {
        const status = error ? (typeof error.code === 'number' ? error.code : null) : 0
        const why = error?.killed ? `${program} gave no answer` : error?.message
        resolve({ ok: !error, status, stdout, stderr: stderr || why || '' })
      })
    })

  return {
    bootstrap: (path: string) => call('bootstrap', domain, path),
    /** It is not loaded at a login either, until it is enabled. */
    disable: (label: string) => call('disable', `${domain}/${label}`),
    enable: (label: string) => call('enable', `${domain}/${label}`),
    /** Also ends a run of the agent that is under way. */
    bootout: (label: string) => call('bootout', `${domain}/${label}`),
    /** `ok` when launchd holds the agent. */
    print: (label: string) => call('print', `${domain}/${label}`),
  }
}

const plistEscape = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

const plistUnescape = (text: string) =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&')
