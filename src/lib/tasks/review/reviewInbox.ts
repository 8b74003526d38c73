/** Lists a project's decisions that only a person may take. Nothing is cached. */
import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { ReviewInboxItem, ReviewInboxSource } from '../../../types'
import { ifMissing } from '../../base/errors'
import { readsOutside } from '../../base/files/outside'
import { groupBy } from '../../base/lists'
import { readdir, readText } from '../../projects/ownFiles'
import { parseReviewInboxItem } from './inboxItem'
import { normalizeReviewInboxStatus } from './inboxStatus'

export const REVIEW_INBOX_SCHEMA = 'nuvro.review_inbox_items.v1'

const ITEMS_FOLDER = 'nuvro/features/review-inbox/items'

/** The filter is a status, "all" or "approval-referenceable". Rejects when what is there can't be read. */
export async function readProjectReviewInboxItems(root: string, filter = 'all'): Promise<ReviewInboxSource> {
  const projectRoot = resolve(root)
  const all: ReviewInboxItem[] = []
  for (const name of await itemNames(join(projectRoot, ITEMS_FOLDER))) {
    const path = join(ITEMS_FOLDER, name)
    all.push(parseReviewInboxItem(await readText(join(projectRoot, path)), path))
  }
  const statusFilter = normalizeReviewInboxStatus(filter)
  const items = all.filter(item =>
    statusFilter === 'approval-referenceable'
      ? item.isApprovalReferenceable
      : statusFilter === 'all' || statusFilter === item.status,
  )
  const byStatus = [...groupBy(all, ({ status }) => status)]
  return {
    schema: REVIEW_INBOX_SCHEMA,
    generatedAt: new Date().toISOString(),
    projectRoot,
    itemsDir: ITEMS_FOLDER,
    statusFilter,
    totalCount: all.length,
    returnedCount: items.length,
    statusCounts: Object.fromEntries(byStatus.map(([status, own]) => [status, own.length])),
    items,
  }
}

export const unreadableReviewInbox = (error: string): ReviewInboxSource => ({
  schema: REVIEW_INBOX_SCHEMA,
  error,
  items: [],
  totalCount: 0,
  returnedCount: 0,
  statusCounts: {},
})

async function itemNames(path: string): Promise<string[]> {
  const names = ((await readdir(path).catch(ifMissing)) ?? []).filter(name => name.endsWith('.md')).sort()
  // A link that leads nowhere is no item either.
  const counts = await Promise.all(names.map(name => isFileWithin(path, name).catch(() => false)))
  return names.filter((_, index) => counts[index])
}

/** A link must not show a file from elsewhere as a decision. */
async function isFileWithin(folder: string, name: string): Promise<boolean> {
  const path = join(folder, name)
  return !(await readsOutside(path, folder)) && (await stat(path)).isFile()
}
