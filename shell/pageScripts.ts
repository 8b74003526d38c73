/** The scripts that run in every document of a window before the page's own. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ProtocolSession } from './browser/protocolPipe'
import type { PageStart } from './page/start'
import { awaitApplication, joinWorlds } from './page/worlds'
import { appPath } from './paths'
import type { Session } from './session'

/**
 * How a window's page runs. What is fixed here is so in every window; a window may say it again, so that whoever reads
 * its settings sees it.
 */
export interface WebPreferences {
  /** The application's script, bundled into one file. It alone can send messages. */
  preload?: string
  /** Where the page keeps its cookies and all else. Without either, in the default session. */
  partition?: string
  session?: Session
  /**
   * Keys that the page never gets, written like "mod+shift+t", where "mod" is Command on a Mac and Control elsewhere.
   * `before-input-event` is told too late to hold one back.
   */
  withheldKeys?: string[]
  /** What that script finds in its `process.argv`. */
  additionalArguments?: string[]
  /** The environment variables that it finds in its `process.env`. */
  environment?: string[]
  /** False keeps timers and painting going at full pace while nobody looks. */
  backgroundThrottling?: boolean
  contextIsolation?: true
  nodeIntegration?: false
  nodeIntegrationInSubFrames?: false
  nodeIntegrationInWorker?: false
  sandbox?: true
  webSecurity?: true
  allowRunningInsecureContent?: false
  experimentalFeatures?: false
  webviewTag?: false
  plugins?: boolean
}

/** The world of the application's script, and the name under which it notifies us there. */
const APPLICATION_WORLD = 'application'
export const NOTIFY = 'notifyShell'
/** The event in the page that says so. */
export const NOTIFICATIONS_ANSWERED = 'notifications-answered'

export interface PageScript {
  source: string
  worldName?: string
}

/** For every document that the page or frame shows from now on. */
export const injectScripts = (page: ProtocolSession, scripts: PageScript[]): Promise<unknown> =>
  Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    // Of a message or an error we note one place. For a whole stack, the browser would read all of a page's code again.
    page.send('Runtime.setMaxCallStackSizeToCapture', { size: 1 }),
    page.send('Runtime.addBinding', { name: NOTIFY, executionContextName: APPLICATION_WORLD }),
    ...scripts.map(script => page.send('Page.addScriptToEvaluateOnNewDocument', script)),
  ])

let habits: string | undefined

/** Runs in every frame, also in those of other sites. */
export function shellScript({ withheldKeys = [] }: WebPreferences): PageScript {
  habits ??= readFileSync(join(appPath, 'shell', 'host', 'habits.js'), 'utf8')
  const source = `globalThis.withheldKeys = ${JSON.stringify(withheldKeys)};\n${habits}`
  return { source, worldName: APPLICATION_WORLD }
}

/**
 * For the frames in the application's own page, which show what isn't the application's. Their content policy keeps them
 * from the network, but it has no word for calls between browsers.
 */
export const withoutCalls: PageScript = {
  source: `if (self !== top)
    for (const name of Object.getOwnPropertyNames(globalThis)) if (/^(webkit)?RTC/.test(name)) delete globalThis[name]`,
}

/** For a site in a view: its question about notifications goes to us, and the browser then tells it the answer. */
export const notificationQuestion: PageScript = {
  source: `if (self === top && self.Notification) {
    const { requestPermission } = Notification
    Notification.requestPermission = async function (callback) {
      if (Notification.permission !== 'granted')
        await new Promise(answered => {
          addEventListener('${NOTIFICATIONS_ANSWERED}', answered, { once: true })
          dispatchEvent(new Event('notifications-wanted'))
        })
      return requestPermission.call(this, callback)
    }
  }`,
}

/**
 * The application's script for pages whose line ends at the given address, after its counterpart in the page's own
 * world. Fails at once when there is no such file.
 */
export function applicationScripts(preferences: WebPreferences): (server: string) => PageScript[] {
  const { preload, additionalArguments = [], environment = [] } = preferences
  if (!preload) return () => []
  const script = readFileSync(preload, 'utf8')
  const argv = [process.execPath, ...additionalArguments]
  const known = environment.filter(name => process.env[name] !== undefined)
  const env = Object.fromEntries(known.map(name => [name, process.env[name]!]))
  return server => {
    const start: PageStart = { argv, env, platform: process.platform, server }
    return [
      { source: `(${awaitApplication})(globalThis, document, ${joinWorlds})` },
      { source: `globalThis.pageStart = ${JSON.stringify(start)};\n${script}`, worldName: APPLICATION_WORLD },
    ]
  }
}
