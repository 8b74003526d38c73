import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { codeOf } from '../../../base/errors'
import { createWhole } from '../../../base/files/createWhole'
import { hasText, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { normalizePage } from '../pageNames'
import { BoardRefusal } from './boardRefusal'

const TITLE = /^[a-zA-Z0-9][a-zA-Z0-9 _.-]{0,110}$/
const LARGEST_FRAME = 192 * 1024

/** The board server never sees an incomplete frame, and frames are never replaced. */
export async function addPindrellFrame(library: string, page: string, payload: unknown) {
  const { title: given, html } = recordOf(payload)
  const title = trimmedTextOf(given)
  if (!TITLE.test(title))
    throw new BoardRefusal(
      400,
      'Choose a short frame title using letters, numbers, spaces, dots, dashes or underscores.',
    )
  if (!hasText(html) || Buffer.byteLength(html) > LARGEST_FRAME)
    throw new BoardRefusal(400, 'Provide a nonempty HTML frame up to 192 KiB.')

  const folder = join(await realpath(library), normalizePage(page))
  if ((await realpath(folder)) !== folder)
    throw new BoardRefusal(400, 'Choose a page inside the Whiteboard folder.')

  const file = `${title.replace(/\.html$/i, '')}.html`
  await createWhole(join(folder, file), html, 0o600).catch(error => {
    if (codeOf(error) !== 'EEXIST') throw error
    throw new BoardRefusal(409, 'A frame already has this name. Choose another title.')
  })
  return { ok: true, file }
}
