/** The clipboard's text, and the front application's selection, which can only be read by copying it. */
import { createKeyedQueue } from '../../../base/async/keyedQueue'
import type { Desktop } from '../desktop'
import { press, systemEvents } from '../mac/appleScript'
import { APP_KIT } from '../mac/runner'
import { type Done, fail } from '../outcome'
import { cleanText, compactVoiceText, previewOf } from '../words'

const GENERAL = '$.NSPasteboard.generalPasteboard'
/** It lives in the system's memory, so what the person copied is never written to a file. */
const SPARE = `$.NSPasteboard.pasteboardWithName('nuvro-voice-${process.pid}')`

/** A second read would take the first one's marker for the person's clipboard. */
const inTurn = createKeyedQueue<Desktop['clipboard']>()

export const readVoiceClipboardText = async ({ clipboard }: Desktop): Promise<Done> =>
  readAloud(await clipboard.readText(), 'Clipboard says:', 'Clipboard is empty.')

export async function writeVoiceClipboardText({ clipboard }: Desktop, words: unknown): Promise<Done> {
  const text = cleanText(words, 500) || fail('Missing clipboard text.')
  await clipboard.writeText(text)
  return {
    message: 'Copied text to clipboard.',
    observed: { characterCount: text.length, preview: previewOf(text) },
  }
}

export const copyVoiceSelectionText = async (desktop: Desktop): Promise<Done> =>
  readAloud(
    await copySelection(desktop, { staysCopied: true }),
    'Selected text says:',
    'I did not find selected text.',
  )

/** On one line. Leaves the clipboard as it was. */
export const readVoiceSelectedTextForAction = async (desktop: Desktop): Promise<string> =>
  cleanText(await copySelection(desktop, { staysCopied: false })) || fail('No selected text found.')

function readAloud(text: string, opening: string, nothing: string): Done {
  const spoken = compactVoiceText(text)
  return {
    message: spoken ? `${opening} ${spoken}` : nothing,
    observed: { empty: !spoken, characterCount: spoken ? text.length : 0, preview: previewOf(text) },
  }
}

/** Empty when nothing is selected: no copy has replaced the marker then. */
function copySelection(
  { mac, clipboard }: Desktop,
  { staysCopied }: { staysCopied: boolean },
): Promise<string> {
  mac.require('Selected text reading requires macOS.')
  const succeeds = (lines: string[]) =>
    mac.javaScript(lines, '').then(
      () => true,
      () => false,
    )

  return inTurn(clipboard, async () => {
    const savedText = await clipboard.readText()
    const isAllSaved = await succeeds(copyEveryFormat(GENERAL, SPARE))
    const marker = `__NUVRO_VOICE_SELECTION_${Date.now()}_${Math.random().toString(36).slice(2)}__`
    let selected = ''
    try {
      await clipboard.writeText(marker)
      await mac.script(systemEvents(press('c', 'command'), 'delay 0.15'), 3000)
      const copied = await clipboard.readText()
      if (copied !== marker && copied.trim()) selected = copied
      return selected
    } finally {
      const restores = !(staysCopied && selected)
      // Restores the text first, in case the other formats fail.
      if (restores) await clipboard.writeText(savedText)
      if (isAllSaved)
        await succeeds([
          ...(restores ? copyEveryFormat(SPARE, GENERAL) : [APP_KIT]),
          `${SPARE}.releaseGlobally`,
        ])
    }
  })
}

const copyEveryFormat = (from: string, to: string) => [
  APP_KIT,
  `const copies = ${from}.pasteboardItems.js.map(item => {`,
  'const copy = $.NSPasteboardItem.alloc.init',
  'for (const type of item.types.js) if (!item.dataForType(type).isNil()) copy.setDataForType(item.dataForType(type), type)',
  'return copy',
  '})',
  `${to}.clearContents`,
  `${to}.writeObjects($(copies))`,
]
