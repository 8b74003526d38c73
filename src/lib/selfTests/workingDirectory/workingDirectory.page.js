import { openThread } from '../frame/chat.page.js'
import {
  all,
  buttonLabelled,
  enabled,
  judged,
  need,
  one,
  oneLine,
  shows,
  waitFor,
} from '../frame/steps.page.js'

const switcher = () => one('button[data-project-switcher="trigger"]')

const projectOrder = () =>
  all('[role="listbox"][aria-label="Projects"] [role="option"]')
    .map(({ textContent }) => oneLine(textContent))
    .filter(Boolean)

/** @param {string} title @param {string} folder Its name. */
export const chooseFolder = (title, folder) =>
  judged(1600, async () => {
    await openThread({
      title,
      ready: 'ready for cwd smoke',
      missing: 'working-directory smoke thread did not render',
    })
    const files = enabled(buttonLabelled('Show project files') ?? buttonLabelled('Hide project files'))
    need(files, 'working-directory picker button unavailable').dispatchEvent(
      new MouseEvent('contextmenu', { bubbles: true, cancelable: true }),
    )
    need(await waitFor(() => shows(folder), 150), 'chosen working directory label did not render')
    need(
      await waitFor(() => switcher()?.ariaLabel === `Switch project. Current project: ${folder}`, 150),
      'chosen project did not open',
    )
    const isFirst = await waitFor(() => {
      if (projectOrder().length === 0 && switcher()?.ariaExpanded !== 'true') switcher()?.click()
      return projectOrder()[0] === folder
    }, 150)
    need(isFirst, 'chosen project was not promoted to the top', { projectOrder: projectOrder() })
    return {
      pickerVisible: true,
      selectedLabelVisible: true,
      projectOpened: true,
      projectPromoted: true,
      firstProjectLabel: projectOrder()[0],
    }
  })
