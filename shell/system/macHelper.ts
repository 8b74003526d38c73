/**
 * A script that keeps running under `osascript`, for what macOS offers only to programs with an event loop. Messages in
 * both directions are lines of JSON, so no value ever becomes part of the script. The script ends when its input
 * closes: at the latest with this process, however that ends.
 */
import { spawn } from 'node:child_process'
import type { Socket } from 'node:net'
import { createInterface } from 'node:readline'

export interface MacHelper {
  send(message: unknown): void
  end(): void
  readonly ended: Promise<void>
}

/**
 * Starts a script. It may call `tell(message)` and `observe(center, name, listener)`, make `receiver` the target of
 * menu items (action "chosen:", which sends the item's tag), and define `hear(message)`.
 */
export function startMacHelper<Message>(script: string, onMessage: (message: Message) => void): MacHelper {
  const child = spawn('osascript', ['-l', 'JavaScript', '-e', [BEFORE, script, AFTER].join('\n')], {
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  const ended = new Promise<void>(resolve => child.on('error', () => resolve()).on('close', () => resolve()))
  // `ended` above already reports that the script has ended.
  child.stdin.on('error', () => {})
  createInterface({ input: child.stdout }).on('line', line => onMessage(JSON.parse(line)))
  for (const handle of [child, child.stdin as Socket, child.stdout as Socket]) handle.unref()
  return {
    send: message => void child.stdin.write(`${inAscii(JSON.stringify(message))}\n`),
    end: () => void child.stdin.end(),
    ended,
  }
}

/** Escapes all characters outside of ASCII, because reading may stop in the middle of one. */
const inAscii = (json: string) =>
  json.replace(/[^ -~]/g, sign => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`)

const BEFORE = `
ObjC.import('Cocoa')
ObjC.import('stdlib')
const application = $.NSApplication.sharedApplication
application.setActivationPolicy($.NSApplicationActivationPolicyAccessory)

function tell(message) {
  const line = $(JSON.stringify(message) + '\\n').dataUsingEncoding($.NSUTF8StringEncoding)
  $.NSFileHandle.fileHandleWithStandardOutput.writeData(line)
}

const listeners = {}
ObjC.registerSubclass({
  name: 'ShellReceiver',
  methods: {
    'notified:': { types: ['void', ['id']], implementation: note => { listeners[note.name.js](note) } },
    'chosen:': { types: ['void', ['id']], implementation: item => { tell(Number(item.tag)) } },
  },
})
const receiver = $.ShellReceiver.alloc.init

function observe(center, name, listener) {
  listeners[name] = listener
  center.addObserverSelectorNameObject(receiver, 'notified:', name, $())
}`

const AFTER = `
const input = $.NSFileHandle.fileHandleWithStandardInput
let unfinished = ''
observe($.NSNotificationCenter.defaultCenter, 'NSFileHandleReadCompletionNotification', note => {
  const data = note.userInfo.objectForKey('NSFileHandleNotificationDataItem')
  if (Number(data.length) === 0) $.exit(0)
  const lines = (unfinished + $.NSString.alloc.initWithDataEncoding(data, $.NSUTF8StringEncoding).js).split('\\n')
  unfinished = lines.pop()
  for (const line of lines) hear(JSON.parse(line))
  input.readInBackgroundAndNotify
})
input.readInBackgroundAndNotify
application.run`
