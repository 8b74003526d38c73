import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import { collapseSpaces } from '../../../lib/base/text/plainText'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { ComputerStep } from '../../../types'

const SHOWN_TYPED_CHARS = 40

const KEY_WORDS = new Map(
  Object.entries({
    cmd: 'Command',
    meta: 'Command',
    super: 'Command',
    alt: 'Option',
    opt: 'Option',
    ctrl: 'Control',
    esc: 'Escape',
    pageup: 'Page Up',
    pagedown: 'Page Down',
    forwarddelete: 'Forward Delete',
  }),
)

/** One short line. */
export const computerStepLabel = (step: ComputerStep): string =>
  computerRefusalLabel(step) || actionLabel(step)

function computerRefusalLabel({ refused, frontmostApp, app = frontmostApp }: ComputerStep): string {
  switch (refused) {
    case 'user_stopped':
      return 'Stopped by you'
    case 'app_not_allowed':
      return `${app ?? 'That app'} isn't allowed yet`
    case 'computer_use_off':
      return 'Computer use is off'
    case 'secure_input':
      return 'Skipped a password field'
    case 'blocked_app':
      return `Nuvro doesn't use ${app ?? 'that app'}`
    case 'permission_missing':
      return 'Needs a macOS permission first'
    default:
      return refused ? 'Nuvro held back on this step' : ''
  }
}

function actionLabel({
  action,
  app,
  direction = '',
  frontmostApp,
  keys,
  seconds = 1,
  text,
}: ComputerStep): string {
  const inApp = frontmostApp ? ` in ${frontmostApp}` : ''
  switch (action) {
    case 'screenshot':
      return 'Took a screenshot'
    case 'click':
      return `Clicked${inApp}`
    case 'double_click':
      return `Double-clicked${inApp}`
    case 'right_click':
      return `Right-clicked${inApp}`
    case 'move':
      return 'Moved the pointer'
    case 'drag':
      return `Dragged${inApp}`
    case 'type':
      return `Typed ${quoted(text)}`
    case 'key':
      return `Pressed ${keys ? inWords(keys) : 'a key'}`
    case 'scroll':
      return `Scrolled ${['up', 'left', 'right'].find(way => way === direction.toLowerCase()) ?? 'down'}`
    case 'open_app':
      return `Opened ${app ?? 'an app'}`
    case 'wait': {
      const whole = Math.max(0, Math.round(seconds))
      return `Waited ${pluralize(whole, 'second')}`
    }
    case 'cursor_position':
      return 'Checked where the pointer is'
    default:
      return 'Used the computer'
  }
}

function quoted(text = ''): string {
  const letters = [...collapseSpaces(text)]
  if (letters.length === 0) return 'some text'
  return `“${letters.slice(0, SHOWN_TYPED_CHARS).join('')}${letters.length > SHOWN_TYPED_CHARS ? '…' : ''}”`
}

const inWords = (keys: string): string =>
  keys
    .toLowerCase()
    .split(/\s*\+\s*(?=.)/)
    .map(key => KEY_WORDS.get(key) ?? capitalizeLabel(key))
    .join('-')
