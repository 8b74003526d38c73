/** The scripts that run in every document of a window before the page's own. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ProtocolSession } from './browser/protocolPipe'
import type { PageStart } from './page/start'
import { awaitApplication, joinWorlds } from './page/worlds'
import { appPath } from './paths'
import type { Session } from './session'

/**
 * How a window's page runs. The options with only one possible value hold for every window; a window may repeat them,
 * so that its settings show them.
 */
export interface WebPreferences {
  /** The file of the application's script, bundled. Only this script can send messages. */
  preload?: string
  /** Where the page keeps its cookies and other data. By default in the default session. */
  partition?: string
  session?: Session
  /**
   * Keys that the page never gets, written like "mod+shift+t", where "mod" is Command on a Mac and Control elsewhere.
   * `before-input-event` comes too late to hold a key back.
   */
  withheldKeys?: string[]
  /**
   * The withheld keys that take the keyboard to the window's own page. After such a key the page gets none until
   * `takeTypedAhead` is called.
   */
  leavingKeys?: string[]
  /** Added to `process.argv` in the application's script. */
  additionalArguments?: string[]
  /** The names of the environment variables in the script's `process.env`. */
  environment?: string[]
  /** If false, timers and painting run at full speed even while nobody sees the page. */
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

/** The world of the application's script, and the name of the function there with which it sends us notices. */
export const APPLICATION_WORLD = 'application'
export const NOTIFY = 'notifyShell'
/** The event that tells a page that its question about notifications was answered. */
export const NOTIFICATIONS_ANSWERED = 'notifications-answered'

export interface PageScript {
  source: string
  worldName?: string
}

/** Adds the scripts to every document that the page or frame loads from now on. */
export const injectScripts = (page: ProtocolSession, scripts: PageScript[]): Promise<unknown> =>
  Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    // For a console message or an error, only one position is recorded. For a whole stack, the browser would parse all
    // of a page's code again.
    page.send('Runtime.setMaxCallStackSizeToCapture', { size: 1 }),
    page.send('Runtime.addBinding', { name: NOTIFY, executionContextName: APPLICATION_WORLD }),
    ...scripts.map(script => page.send('Page.addScriptToEvaluateOnNewDocument', script)),
  ])

let habits: string | undefined

/** Returns the script that runs in every frame, including frames of other sites. */
export function shellScript({ withheldKeys = [], leavingKeys = [] }: WebPreferences): PageScript {
  habits ??= readFileSync(join(appPath, 'shell', 'host', 'habits.js'), 'utf8')
  const source = `Object.assign(globalThis, ${JSON.stringify({ withheldKeys, leavingKeys })});\n${habits}`
  return { source, worldName: APPLICATION_WORLD }
}

/**
 * Keeps the frames in the application's own page from opening connections to other browsers. These frames show foreign
 * content. Their content policy keeps them from the network, but can't forbid such calls.
 */
export const withoutCalls: PageScript = {
  source: `if (self !== top)
    for (const name of Object.getOwnPropertyNames(globalThis)) if (/^(webkit)?RTC/.test(name)) delete globalThis[name]`,
}

/** For a site in a view: passes its question about notifications to us. The browser then tells the site the answer. */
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
 * Returns a function that makes the application's scripts for a message server's address: first the part for the page's
 * own world, then the application's script. Fails at once if that file is missing.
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
