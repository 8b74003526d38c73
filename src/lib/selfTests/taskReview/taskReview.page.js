import {
  allVisible,
  isVisible,
  pageWidths,
  press,
  rectOf,
  taskSurface,
  textOf,
  viewport,
  visibleButton,
} from '../frame/screen.page.js'
import { bodyText, gate, need, one, sleep } from '../frame/steps.page.js'

/** @returns {Promise<import('./reviewLanes').ReviewLanes>} */
export async function readReviewLanes() {
  const tasksButton = await gate(() => visibleButton(/^Tasks$/i), 'Tasks button unavailable')
  need(press(tasksButton), 'Tasks button did not click')
  await gate(taskSurface, 'Task surface did not render')
  // The tab's count may follow its name without a space.
  need(press(visibleButton(/^Review(\b|\d+$)/i)), 'Review tab unavailable')
  await gate(() => mode() === 'review', 'Review mode did not activate')
  await gate(strip, 'Capability lane container did not render')
  await sleep(250)

  return {
    mode: mode(),
    lanes: allVisible('[data-task-review-capability-lane]')
      .map(lane => ({
        id: lane.dataset.taskReviewCapabilityLane ?? '',
        safe: lane.getAttribute('data-task-review-capability-safe'),
        label: textOf(lane),
        title: lane.getAttribute('title'),
        rect: rectOf(lane),
      }))
      .filter(({ id }) => id),
    isStripVisible: isVisible(strip()),
    widths: pageWidths(),
    bodyExcerpt: bodyText().slice(0, 1800),
    rects: { surface: rectOf(taskSurface()), lanesRoot: rectOf(strip()), viewport: viewport() },
  }
}

const mode = () => taskSurface()?.dataset.taskSurfaceMode
const strip = () => one('[data-task-review-capability-lanes]')
