/**
 * Shared by all steps: opening the hub, typing into its box, and reading the project's tasks and the Commander's chat.
 */
import { press, teamButton, visibleButton } from '../frame/screen.page.js'
import { all, bodyText, one, sleep, typeInto, waitFor } from '../frame/steps.page.js'
import { answerTo, listedProjects, marked } from '../frame/teamHub.page.js'

/** @typedef {{ id: string, path: string }} PreparedProject */
/** @typedef {import('../../../types').TaskProjectionTask} Task */

export const OWNER = { name: 'Authority Owner', slug: 'authority-owner' }
export const WAKE_HINT = 'Wake streams live steps here'
export const CHANNEL = marked('channel-feed', 'tuskel')
export const LOCAL = marked('member-source', 'local')

const COMMAND_BOX = /Drop (?:a goal|an idea|inspiration)|Tell .*what'?s next|Talk to ./i

/**
 * Strings are compared exactly, with upper and lower case.
 * @param {string} text @param {(string | RegExp)[]} wanted
 */
export const holdsAll = (text, ...wanted) =>
  wanted.every(piece => (typeof piece === 'string' ? text.includes(piece) : piece.test(text)))

/** @param {(string | RegExp)[]} wanted */
export const showsAll = (...wanted) => holdsAll(bodyText(), ...wanted)

/** @param {ParentNode} root */
export const fieldsIn = root => /** @type {HTMLInputElement[]} */ (all('textarea, input', root))

/** Compares the button's whole text. @param {ParentNode} root @param {string} text */
export const buttonIn = (root, text) =>
  all('button', root).find(button => button.textContent?.trim() === text)

/** Also works from a member's chat. Returns the command box. */
export async function openTeamHub() {
  await waitFor(
    () => typeof window.tarquen?.readTaskProjection === 'function' && visibleButton(/^Team$/),
    200,
  )
  return press(teamButton()) ? waitFor(findCommandInput, 150) : undefined
}

function findCommandInput() {
  const layout = one(marked('responsive-layout'))
  return layout && fieldsIn(layout).find(field => COMMAND_BOX.test(field.placeholder))
}

/** Doesn't wait for an answer. @param {string} text */
export async function submitCommandText(text) {
  const box = await openTeamHub()
  if (!box) return false
  typeInto(box, text)
  await sleep(100)
  return press(buttonIn(box.form ?? document, 'Send'))
}

/** @param {string} path @returns {Promise<PreparedProject>} */
export const projectAt = async path => ({
  id: (await listedProjects()).find(project => project.path === path)?.id ?? 'p_team_hub_command_smoke',
  path,
})

/** @param {PreparedProject} project */
export const readProjection = ({ path }) => answerTo(bridge => bridge.readTaskProjection(path))

/** @param {PreparedProject} project @returns {Promise<Task[]>} */
export const readTasks = async project => (await readProjection(project))?.projection?.tasks ?? []

/** @param {PreparedProject} project @param {string} taskId */
export const statusOfTask = async (project, taskId) =>
  (await readTasks(project)).find(({ id }) => id === taskId)?.status ?? ''

/** @param {Task} task */
export const notesOf = ({ messages }) => (messages ?? []).map(({ content }) => content).join('\n')

/** @param {string} taskId */
export const stopButtonOf = taskId =>
  `button${marked('run-action', 'stop')}${marked('run-id', `task:${taskId}`)}`

/** The project's entry in the window's storage. @param {string} key @param {PreparedProject} project */
export function storedFor(key, { id }) {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '')[id] ?? null
  } catch {
    return null
  }
}

/** @param {PreparedProject} project @returns {{ role: string, text: string }[]} */
export function readTranscript(project) {
  const messages = storedFor('tarquen:team-commander-messages:v1', project)
  return Array.isArray(messages) ? messages : []
}

/** Returns a function that reads all messages since now, or only those of one role. @param {PreparedProject} project */
export function followTranscript(project) {
  const known = readTranscript(project).length
  return (role = '') =>
    readTranscript(project)
      .slice(known)
      .filter(message => !role || message.role === role)
      .map(({ text }) => text)
      .join('\n')
}

/** On one line and without Markdown's asterisks. @param {string} answer */
export const plainForm = answer => answer.replace(/[*\s]+/g, ' ').trim()
