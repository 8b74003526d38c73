/** @import { Stop, TaskScreen } from './taskScreen' */
import {
  allVisible,
  isVisible,
  overflows,
  pageWidths,
  press,
  rectOf,
  taskSurface,
  textOf,
  viewport,
  visibleButton,
} from '../frame/screen.page.js'
import { bodyText, one, shows, sleep, waitFor } from '../frame/steps.page.js'

const POLL_MS = 150

/** @param {string} tab @param {string[]} expectedRefs @returns {Promise<TaskScreen | Stop>} */
export async function readTab(tab, expectedRefs) {
  await waitFor(() => allVisible('button').some(button => textOf(button) === 'Tasks'), POLL_MS)
  if (!press(visibleButton(/^Tasks$/))) return { error: 'Tasks button unavailable', text: bodyText() }
  if (!(await waitFor(taskSurface, POLL_MS)))
    return { error: 'Task surface did not render', text: bodyText() }

  press(allVisible('button').find(button => textOf(button).replace(/\s*\d+$/, '') === tab))
  await sleep(200)
  await waitFor(() => allVisible('[data-task-ref]').some(refOf) || expectedRefs.some(shows), POLL_MS)
  await sleep(POLL_MS)

  const buttons = allVisible('button').map(textOf)
  const health = one('[data-task-health-errors]')
  return {
    text: bodyText(),
    refs: [...new Set(allVisible('[data-task-ref], [data-morning-review-card]').map(refOf))].filter(Boolean),
    hasTabs: ['Plan', 'Do', 'Review'].every(name => buttons.some(text => text.startsWith(name))),
    surface: rectOf(taskSurface()),
    workbench: region('[data-task-workbench]'),
    reviewCard: region('[data-morning-review-card]'),
    hasReceiptAndThread: Boolean(one('[data-task-receipt-summary]') && one('[data-task-thread-preview]')),
    healthErrors: health && Number(health.dataset.taskHealthErrors),
    overflowing: allVisible('button, [data-task-ref], h1, h2, h3, input, textarea')
      .filter(overflows)
      .map(element => (textOf(element) || element.getAttribute('placeholder') || refOf(element)).slice(0, 80))
      .filter(Boolean),
    widths: pageWidths(),
    viewport: viewport(),
  }
}

/** @param {HTMLElement} element */
const refOf = element => textOf(element) || element.dataset.taskRef || element.dataset.morningReviewCard || ''

/** @param {string} selector */
const region = selector => ({ rect: rectOf(one(selector)), isVisible: isVisible(one(selector)) })
