/** Shared by both self-tests of the team's hub: its markers, its members, and their chats. */
import { all, one } from './steps.page.js'

/** The selector of one of the hub's markers. @param {string} name @param {string} [value] */
export const marked = (name, value) =>
  `[data-team-hub-${name}${value === undefined ? '' : `="${CSS.escape(value)}"`}]`

/** @param {Element | null | undefined} element @param {string} name */
export const markOf = (element, name) => element?.getAttribute(`data-team-hub-${name}`) ?? ''

/** @param {string[]} selectors */
export const hasAll = (...selectors) => selectors.every(selector => one(selector))

/** @param {Element | null} element */
export const isFolded = element => element instanceof HTMLDetailsElement && !element.open

/** The elements with this marker and this member's actor id. @param {string} name @param {string} slug */
export const ofMember = (name, slug) =>
  all(marked(name)).filter(element => actorSlug(markOf(element, name)) === slug)

/** @param {string} actorId */
export const actorSlug = actorId => actorId.split(':').findLast(Boolean) ?? ''

/** @param {string[]} parts */
export const threadIdOf = (...parts) => parts.join('_').replace(/[^\w-]/g, '_')

/** @param {string} projectId @param {string} slug */
export const deskThreadId = (projectId, slug) => threadIdOf('desk', projectId, 'team', slug)

/**
 * Undefined if the request fails, or if the bridge lacks it.
 * @template Answer
 * @param {(bridge: NonNullable<Window['tarquen']>) => Promise<Answer>} request
 */
export async function answerTo(request) {
  try {
    return window.tarquen ? await request(window.tarquen) : null
  } catch {
    return null
  }
}

export const listedProjects = async () => (await answerTo(bridge => bridge.listProjects())) ?? []

/** The member to whom the saved chat belongs. @param {string} projectId @param {string} threadId */
export const memberOfThread = async (projectId, threadId) =>
  (await answerTo(bridge => bridge.loadThread(projectId, threadId)))?.nuvroContext?.teamMember
