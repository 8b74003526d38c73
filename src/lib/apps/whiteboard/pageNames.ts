/** Names of pages in the board library. The rules are the board server's, so that a name always means the same page. */
import { basename } from 'node:path'
import { sha256 } from '../../base/sha256'

const PAGE_NAME = /^[A-Za-z0-9][A-Za-z0-9 _-]{0,47}$/

/** The Main page's name is empty. */
export function normalizePage(page: unknown): string {
  if (typeof page !== 'string') throw new Error('Choose a Whiteboard page.')
  const name = page.trim().replace(/\s+/g, ' ')
  if (!name || name.toLowerCase() === 'main') return ''
  if (!PAGE_NAME.test(name)) throw new Error('Invalid Whiteboard page name.')
  return name
}

/** The default page of a project. The digest distinguishes folders with the same name. */
export function pindrellProjectPage(projectPath: string): string {
  const words = basename(projectPath)
    .normalize('NFKD')
    .replace(/[^A-Za-z0-9]+/g, ' ')
    .trim()
    .slice(0, 32)
    .trim()
  return `${words || 'Project'} ${sha256(projectPath).slice(0, 12)}`
}
