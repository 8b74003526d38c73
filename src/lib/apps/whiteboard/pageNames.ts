/** Pages of the board library. The rule is the board server's own, so that a page is the same whoever names it. */
import { basename } from 'node:path'
import { sha256 } from '../../base/sha256'

const PAGE_NAME = /^[A-Za-z0-9][A-Za-z0-9 _-]{0,47}$/

/** The Main page has the empty name. */
export function normalizePage(page: unknown): string {
  if (typeof page !== 'string') throw new Error('Choose a Whiteboard page.')
  const name = page.trim().replace(/\s+/g, ' ')
  if (!name || name.toLowerCase() === 'main') return ''
  if (!PAGE_NAME.test(name)) throw new Error('Invalid Whiteboard page name.')
  return name
}

/** The page of a project for which none was chosen. The digest tells two folders of one name apart. */
export function pindrellProjectPage(projectPath: string): string {
  const words = basename(projectPath)
    .normalize('NFKD')
    .replace(/[^A-Za-z0-9]+/g, ' ')
    .trim()
    .slice(0, 32)
    .trim()
  return `${words || 'Project'} ${sha256(projectPath).slice(0, 12)}`
}
