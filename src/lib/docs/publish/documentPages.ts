/**
 * Which page on the web belongs to a document: the one that was published from its file, wherever that lies now. Once
 * that file is gone, the document that names the page has it, or else the document at its path. Other programs move
 * documents and put new files in their place, so whatever is done to a page begins here.
 */
import { type Fields, listOf, recordOf, textOf } from '../../base/json/fields'
import { groupBy, unique } from '../../base/lists'
import type { LinkFile } from '../linkFile'
import type { MarkdownStore } from '../versions/markdownStore'
import { isUnique } from '../versions/versionFolder'
import { readFrontMatterShareToken } from './shareToken'

export interface DocumentPagesNeeds {
  /** By the document's path: the page published last, and in its `others` those of other people. */
  links: LinkFile
  readDocument: (path: string) => Promise<string>
  /** All documents of the project that a document is in. */
  documentsAround: (path: string) => Promise<string[]>
  store: Pick<MarkdownStore, 'fileAt' | 'placeOf'>
}

/** The answer until the person has said whose page it is. */
export const IN_DOUBT = {
  ok: false,
  status: 'in_doubt',
  error: 'Its page may be that of another document.',
} as const

type NotedPage = { at: string; page: Fields }

export function createDocumentPages(needs: DocumentPagesNeeds) {
  const { links, readDocument, documentsAround, store } = needs

  /** The page belongs to the document at `path` from now on. `work` gets what is noted of the page by then. */
  const change = (path: string, page: Fields, work: (page: Fields) => Fields) =>
    links.change(all => {
      const isIt = (noted: NotedPage) => noted.page.shareToken === page.shareToken
      const noted = pagesIn(all)
      const changed = { at: path, page: work(noted.find(isIt)?.page ?? page) }
      return recordsOf([changed, ...noted.filter(other => !isIt(other))])
    })

  /** Notes whose page it is before the document is moved, copied or replaced again. `more` is noted with it. */
  const claim = async (path: string, page: Fields, more?: Fields) => {
    const file = await store.fileAt(path)
    await change(path, page, latest => ({ ...latest, ...more, file })).catch(() => {})
  }

  const namedIn = async (path: string) => readFrontMatterShareToken(await readDocument(path).catch(() => ''))

  /** Where the file lies now that the page was published from. Undefined when we can't find it. */
  async function placeOf({ at, page }: NotedPage): Promise<string | undefined> {
    const file = textOf(page.file)
    const place = isUnique(file) ? await store.placeOf(file, at) : undefined
    if (place || !file) return place
    for (const other of await documentsAround(at))
      if ((await store.fileAt(other)) === file && (await namedIn(other)) === page.shareToken) return other
  }

  return {
    change,
    claim,

    /**
     * A copy names the page of its original. Where that page is known only by its name, such as on another computer, it may
     * be either's.
     */
    async isNamedTwice(path: string, { shareToken, requireAuth, isSettled }: Fields): Promise<boolean> {
      if (!shareToken || requireAuth !== undefined || isSettled) return false
      const file = await store.fileAt(path)
      for (const other of await documentsAround(path))
        if ((await namedIn(other)) === shareToken && (await store.fileAt(other)) !== file) return true
      return false
    },

    /**
     * An empty `page` when there is none. In doubt it may be that of another document, which was `at` a path and then moved
     * where we can't find it. Without an `owner`, it is the page published last.
     */
    async find(path: string, owner?: string): Promise<NotedPage & { isInDoubt?: boolean }> {
      const file = await store.fileAt(path)
      const named = await namedIn(path)
      const noted = pagesIn(await links.all())
      // Earlier versions noted no owner: such a page may be anybody's.
      const own = noted.filter(({ page }) => owner === undefined || (page.owner ?? owner) === owner)
      const isNamed = ({ page }: NotedPage) => page.shareToken === named
      // Without a file there, a window still shows a document that another program has moved or deleted.
      const isItsFile = (noted: NotedPage) =>
        file
          ? noted.page.file === file && (noted.at === path || isUnique(file) || isNamed(noted))
          : noted.at === path
      const isLeftHere = ({ at, page }: NotedPage) => at === path && Boolean(page.url)

      for (const each of unique([isItsFile, isNamed, isLeftHere].flatMap(mayBe => own.filter(mayBe)))) {
        const { at, page } = each
        if (!isItsFile(each)) {
          const isCopy = at !== path && (await namedIn(at)) === page.shareToken
          const place = isCopy ? undefined : await placeOf(each)
          // From now on it is known there, also once `git checkout` has replaced the file.
          if (place) await claim(place, page)
          if (isCopy || place) continue
          if (at !== path || !(page.isSettled || isNamed(each))) return { at, page, isInDoubt: true }
        }
        if (file && (page.file !== file || at !== path)) await claim(path, page)
        return { at: path, page }
      }
      // Published on another computer, or by somebody else.
      const isUnknown = named && !noted.some(isNamed)
      return { at: path, page: isUnknown ? { shareToken: named, owner } : {} }
    },
  }
}

/** The person has renamed a document here. Another program may have replaced its file, which then says nothing. */
export async function followRename(links: LinkFile, from: string, to: string): Promise<void> {
  const isAt = ({ at }: NotedPage) => at === from
  if (!pagesIn(await links.all()).some(isAt)) return
  await links
    .change(all => recordsOf(pagesIn(all).map(noted => (isAt(noted) ? { ...noted, at: to } : noted))))
    .catch(() => {
      // At worst the person is asked whose page it is.
    })
}

const recordsOf = (noted: NotedPage[]): Fields =>
  Object.fromEntries(
    Array.from(
      groupBy(noted, ({ at }) => at),
      ([at, [last, ...others]]) => [at, { ...last!.page, others: others.map(({ page }) => page) }],
    ),
  )

const pagesIn = (all: Fields): NotedPage[] =>
  Object.entries(all).flatMap(([at, record]) => {
    const { others, ...last } = recordOf(record)
    return [last, ...listOf(others).map(recordOf)].flatMap(page => (page.shareToken ? { at, page } : []))
  })
