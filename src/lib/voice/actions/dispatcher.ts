/** Every kind of spoken action with the one function that carries it out. Whether it may run is the gate's business. */
import type { VoiceDesktopActionKind, VoiceDesktopActionResult } from '../../../types'
import type { Fields } from '../../base/json/fields'
import { getVoiceBrowserStatus } from './browser/frontTab'
import { PAGE_ACTION_KINDS, type PageActionKind } from './browser/pageKinds'
import * as paste from './browser/paste'
import type { Desktop } from './desktop'
import { type CalendarSearchNeeds, searchVoiceCalendar } from './everyday/calendarSearch'
import { createReminder, openReminders } from './everyday/reminders'
import * as spotify from './everyday/spotify'
import * as clipboard from './finder/clipboard'
import * as clipboardPath from './finder/clipboardPath'
import * as folders from './finder/folders'
import * as finder from './finder/frontFolder'
import * as selection from './finder/selection'
import * as keyboard from './keys/keyboard'
import type { VoiceActionsNeighbours } from './neighbours'
import { openVoiceApp, openVoiceBrowserPage } from './opening/apps'
import { openVoiceSystemSetting } from './opening/systemSettings'
import * as web from './opening/web'
import { ActionRefusal, type Done, rowOf } from './outcome'
import { inWindow, onScreen } from './pointer/geometry'
import * as pointer from './pointer/pointer'
import { arrangeVoiceWindow } from './system/arrangeWindow'
import { copyVoiceWindowContext, getVoiceComputerStatus } from './system/computerStatus'
import { captureVoiceScreenshot, captureVoiceScreenshotClipboard } from './system/screenshots'
import { setVoiceSystemVolume } from './system/volume'
import * as loopControl from './teamLoop/control'
import * as loopStatus from './teamLoop/status'
import type { TeamLoop } from './teamLoop/teamLoop'
import { asText } from './words'

export interface DispatcherNeeds {
  desktop: Desktop
  loop: TeamLoop
  calendar: CalendarSearchNeeds
  neighbours: VoiceActionsNeighbours
}

export type Dispatcher = ReturnType<typeof createDispatcher>

/** The fields that name a row of a table or a project. They are text, whatever the window sent. */
type Names = Record<'target' | 'from' | 'direction' | 'action' | 'projectPath', string>

type Handler = (payload: Fields & Names, businessId: string) => Promise<Done>

type OwnKind = Exclude<VoiceDesktopActionKind, PageActionKind | 'check_google_ads_integration'>

export function createDispatcher(needs: DispatcherNeeds) {
  const handlers: Record<string, Handler> = ownHandlers(needs)
  for (const kind of PAGE_ACTION_KINDS)
    handlers[kind] = payload => needs.neighbours.browserPages.runPageAction(kind, payload, needs.desktop)

  return {
    isKnownKind: (kind: string) => Object.hasOwn(handlers, kind),

    /** Fails only in ways that no action foresaw. */
    async runVoiceDesktopAction(payload: Fields, businessId = ''): Promise<VoiceDesktopActionResult> {
      const kind = asText(payload.kind)
      try {
        const handler = rowOf(handlers, kind, 'Unsupported voice desktop action.')
        return { ...(await handler({ ...payload, ...namesIn(payload) }, businessId)), ok: true, kind }
      } catch (failure) {
        if (!(failure instanceof ActionRefusal)) throw failure
        return { ...failure.facts, ok: false, kind, error: failure.message }
      }
    },
  }
}

const namesIn = ({ target, from, direction, action, projectPath }: Fields): Names => ({
  target: asText(target),
  from: asText(from),
  direction: asText(direction),
  action: asText(action),
  projectPath: asText(projectPath),
})

const ownHandlers = ({ desktop, loop, calendar, neighbours }: DispatcherNeeds): Record<OwnKind, Handler> => ({
  browser_status: () => getVoiceBrowserStatus(desktop),
  paste_clipboard_to_browser_focused_field: () =>
    paste.pasteVoiceClipboardToBrowserFocusedField(desktop, neighbours.browserPages),
  paste_clipboard_to_browser_named_field: ({ query }) =>
    paste.pasteVoiceClipboardToBrowserNamedField(desktop, query),

  spotify_play: ({ query }) => spotify.playSpotify(desktop, query),
  spotify_control: ({ action }) => spotify.controlSpotify(desktop, action),
  spotify_volume: payload => spotify.setSpotifyVolume(desktop, payload),
  calendar_search: (payload, businessId) => searchVoiceCalendar(calendar, payload, businessId),
  open_reminders: () => openReminders(desktop),
  create_reminder: payload => createReminder(desktop, payload),

  open_app: ({ target }) => openVoiceApp(desktop, target),
  open_browser_page: ({ target }) => openVoiceBrowserPage(desktop, target),
  open_system_setting: ({ target }) => openVoiceSystemSetting(desktop, target),
  open_stripe_dashboard: () => web.openVoiceDashboard(desktop, 'stripe'),
  open_google_ads: () => web.openVoiceDashboard(desktop, 'google_ads'),
  open_site: ({ target }) => web.openVoiceSite(desktop, target),
  open_url: ({ url }) => web.openVoiceUrl(desktop, url),
  open_clipboard_url: () => web.openVoiceClipboardUrl(desktop),
  open_selected_url: () => web.openVoiceSelectedUrl(desktop),
  search_web: ({ query }) => web.searchVoiceWeb(desktop, query),
  search_clipboard_web: () => web.searchVoiceClipboardWeb(desktop),
  search_selected_web: () => web.searchVoiceSelectedWeb(desktop),

  read_clipboard: () => clipboard.readVoiceClipboardText(desktop),
  write_clipboard: ({ text }) => clipboard.writeVoiceClipboardText(desktop, text),
  copy_selection: () => clipboard.copyVoiceSelectionText(desktop),
  reveal_clipboard_path: () => clipboardPath.revealVoiceClipboardPath(desktop),
  quick_look_clipboard_path: () => clipboardPath.quickLookVoiceClipboardPath(desktop),
  get_info_clipboard_path: () => clipboardPath.getInfoVoiceClipboardPath(desktop),
  copy_clipboard_path_folder: () => clipboardPath.copyVoiceClipboardPathFolder(desktop),
  open_clipboard_path_app: ({ target }) => clipboardPath.openVoiceClipboardPathApp(desktop, target),

  open_folder: ({ target, projectPath }) => folders.openVoiceFolder(desktop, target, projectPath),
  open_project_app: ({ target, projectPath }) => folders.openVoiceProjectApp(desktop, target, projectPath),
  copy_project_path: ({ projectPath }) => folders.copyVoiceProjectPath(desktop, projectPath),
  finder_location: () => finder.getVoiceFinderLocation(desktop),
  finder_folder_listing: () => finder.getVoiceFinderFolderListing(desktop),
  finder_window_control: ({ target }) => finder.runVoiceFinderWindowControl(desktop, target),
  finder_search: ({ query }) => finder.searchVoiceFinder(desktop, query),
  open_finder_location_app: ({ target }) => finder.openVoiceFinderLocationApp(desktop, target),
  copy_finder_location_path: () => finder.copyVoiceFinderLocationPath(desktop),
  copy_finder_folder_summary: () => finder.copyVoiceFinderFolderSummary(desktop),
  copy_finder_folder_item_names: () => finder.copyVoiceFinderFolderItemNames(desktop),
  finder_selection: () => selection.getVoiceFinderSelectionStatus(desktop),
  open_selected_file_app: ({ target }) => selection.openVoiceSelectedFileApp(desktop, target),
  copy_selected_file_path: () => selection.copyVoiceSelectedFilePath(desktop),
  copy_selected_file_folder_path: () => selection.copyVoiceSelectedFileFolderPath(desktop),
  copy_finder_selection_names: () => selection.copyVoiceFinderSelectionNames(desktop),
  copy_finder_selection_summary: () => selection.copyVoiceFinderSelectionSummary(desktop),

  orchestration_status: ({ projectPath }) => loopStatus.getVoiceOrchestrationStatus(loop, projectPath),
  orchestration_always_on_status: ({ projectPath }) =>
    loopStatus.getVoiceAlwaysOnOrchestrationStatus(loop, projectPath),
  copy_orchestration_context: ({ projectPath }) =>
    loopStatus.copyVoiceOrchestrationContext(loop, desktop, projectPath),
  orchestration_run_once: payload => loopControl.runVoiceOrchestrationOnce(loop, payload),
  orchestration_run_goal_budget: payload => loopControl.runVoiceOrchestrationGoalBudget(loop, payload),
  orchestration_run_duration: payload => loopControl.runVoiceOrchestrationDuration(loop, payload),
  orchestration_duration_control: payload => loopControl.controlVoiceOrchestrationDuration(loop, payload),
  orchestration_control: payload => loopControl.setVoiceOrchestrationControl(loop, payload),

  press_key: ({ target, count }) => keyboard.pressVoiceKey(desktop, target, count),
  scroll_page: ({ target, count }) => keyboard.scrollVoicePage(desktop, target, count),
  keyboard_shortcut: ({ target }) => keyboard.runVoiceKeyboardShortcut(desktop, target),
  window_control: ({ target }) => keyboard.runVoiceWindowControl(desktop, target),
  spotlight_search_query: ({ query }) => keyboard.searchVoiceSpotlight(desktop, query),
  menu_search_query: ({ query }) => keyboard.searchVoiceMenu(desktop, query),
  go_to_folder_query: ({ path }) => keyboard.stageVoiceGoToFolder(desktop, path),
  type_text: ({ text }) => keyboard.typeVoiceText(desktop, text),
  find_in_page: ({ query }) => keyboard.findVoiceInPage(desktop, query),

  mouse_status: () => pointer.getVoiceMouseStatus(desktop),
  mouse_move: ({ target }) => pointer.moveVoiceMouse(desktop, onScreen, target),
  mouse_window_move: ({ target }) => pointer.moveVoiceMouse(desktop, inWindow, target),
  mouse_nudge: ({ direction, count }) => pointer.nudgeVoiceMouse(desktop, direction, count),
  mouse_click_current: ({ action }) => pointer.runVoiceCurrentMouseClick(desktop, action),
  mouse_click: ({ target, action }) => pointer.runVoiceMouseClick(desktop, onScreen, target, action),
  mouse_window_click: ({ target, action }) => pointer.runVoiceMouseClick(desktop, inWindow, target, action),
  mouse_wheel_scroll: ({ direction, count }) => pointer.scrollVoiceMouseWheel(desktop, direction, count),
  mouse_window_wheel_scroll: ({ direction, count }) =>
    pointer.scrollVoiceMouseWheelInWindow(desktop, direction, count),
  mouse_drag: ({ direction, count }) => pointer.dragVoiceMouse(desktop, direction, count),
  mouse_drag_to: ({ target }) => pointer.dragVoiceMouseToTarget(desktop, onScreen, target),
  mouse_window_drag_to: ({ target }) => pointer.dragVoiceMouseToTarget(desktop, inWindow, target),
  mouse_drag_between: ({ from, target }) =>
    pointer.dragVoiceMouseBetweenTargets(desktop, onScreen, from, target),
  mouse_window_drag_between: ({ from, target }) =>
    pointer.dragVoiceMouseBetweenTargets(desktop, inWindow, from, target),

  system_volume: payload => setVoiceSystemVolume(desktop, payload),
  computer_status: () => getVoiceComputerStatus(desktop),
  copy_window_context: () => copyVoiceWindowContext(desktop),
  window_arrange: ({ target }) => arrangeVoiceWindow(desktop, target),
  capture_screenshot: () => captureVoiceScreenshot(desktop, 'screen'),
  capture_window_screenshot: () => captureVoiceScreenshot(desktop, 'window'),
  capture_screenshot_clipboard: () => captureVoiceScreenshotClipboard(desktop, 'screen'),
  capture_window_screenshot_clipboard: () => captureVoiceScreenshotClipboard(desktop, 'window'),
})
