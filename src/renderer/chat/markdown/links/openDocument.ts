import type { Bridge } from '../../../../../bridge/page'
import { resolveMarkdownLink } from './resolveMarkdownLink'

export const LINK_FAILED = 'This link could not be opened.'

/** Opens a document of the project in the program that the person has for it. Rejects with what they can be told. */
export async function openDocument(
  bridge: Partial<Pick<Bridge, 'listMarkdownFiles' | 'openLocalFile'>> | undefined,
  projectRoot: string,
  linkPath: string,
): Promise<void> {
  const path = await resolveMarkdownLink(bridge, projectRoot, linkPath)
  const answer = await bridge?.openLocalFile?.(path).catch(() => undefined)
  if (!answer?.ok) throw new Error(LINK_FAILED)
}
