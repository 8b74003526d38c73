/**
 * What a spoken sentence can ask this computer to do: one kind of action with the words that the kind takes. Where
 * `target`, `action`, `from` or `direction` is plain text here, it is a key of the executing side's tables.
 */
import type { AutonomyPolicyConfirmation, VoiceDesktopHumanIntentConfirmation } from './confirmations'

export interface VoiceActionExtras {
  projectId?: string
  confirmHumanIntent?: VoiceDesktopHumanIntentConfirmation
  /** For kinds that let members work. */
  confirmAutonomyPolicy?: AutonomyPolicyConfirmation
}

export type VoiceDesktopActionPayload = VoiceDesktopActionBasePayload & VoiceActionExtras

export interface VoiceDesktopActionResult {
  ok: boolean
  kind?: VoiceDesktopActionKind | (string & {})
  /** To be said aloud. */
  message?: string
  url?: string
  app?: string
  /** Prepared, not done. */
  staged?: boolean
  observed?: Record<string, unknown>
  code?: 'confirm_human_intent_required' | 'confirm_autonomy_policy_required' | (string & {})
  error?: string
}

export type VoiceDesktopActionKind = VoiceDesktopActionBasePayload['kind']

export type VoiceDesktopActionBasePayload =
  | { kind: BareKind }
  | SoundAction
  | OpeningAction
  | TeamLoopAction
  | InputAction
  | FinderAction
  | PageFocusAction
  | PageControlAction
  | PageFieldAction
  | CalendarAction

type Side = 'left' | 'right' | 'up' | 'down'
type Click = 'click' | 'double_click' | 'right_click' | 'middle_click'

/** Kinds that take nothing. */
type BareKind =
  // Web and clipboard.
  | 'open_clipboard_url'
  | 'open_selected_url'
  | 'reveal_clipboard_path'
  | 'quick_look_clipboard_path'
  | 'get_info_clipboard_path'
  | 'copy_clipboard_path_folder'
  | 'search_clipboard_web'
  | 'search_selected_web'
  | 'read_clipboard'
  | 'copy_selection'
  // The screen.
  | 'computer_status'
  | 'copy_window_context'
  | 'mouse_status'
  | 'capture_screenshot'
  | 'capture_window_screenshot'
  | 'capture_screenshot_clipboard'
  | 'capture_window_screenshot_clipboard'
  // The Finder.
  | 'finder_folder_listing'
  | 'copy_finder_folder_summary'
  | 'copy_finder_folder_item_names'
  | 'finder_location'
  | 'finder_selection'
  | 'copy_finder_location_path'
  | 'copy_selected_file_path'
  | 'copy_selected_file_folder_path'
  | 'copy_finder_selection_names'
  | 'copy_finder_selection_summary'
  // The page in the person's own browser.
  | 'browser_status'
  | 'copy_browser_url'
  | 'copy_browser_context'
  | 'copy_browser_markdown_link'
  | 'browser_tabs_status'
  | 'copy_browser_tabs_summary'
  | 'duplicate_browser_tab'
  | 'browser_viewport_context'
  | 'browser_viewport_text_summary'
  | 'copy_browser_viewport_text_summary'
  | 'copy_browser_text_excerpt'
  | 'browser_page_selection_status'
  | 'copy_browser_page_selection'
  | 'browser_tables_summary'
  | 'copy_browser_tables_summary'
  | 'browser_images_summary'
  | 'copy_browser_images_summary'
  | 'browser_links_summary'
  | 'copy_browser_links_summary'
  | 'browser_headings_summary'
  | 'copy_browser_headings_summary'
  | 'browser_controls_summary'
  | 'copy_browser_controls_summary'
  | 'browser_form_summary'
  | 'copy_browser_form_summary'
  | 'browser_form_errors_summary'
  | 'copy_browser_form_errors_summary'
  | 'browser_page_messages_summary'
  | 'browser_landmarks_summary'
  // The control or the field that has the focus.
  | 'browser_focused_page_control_status'
  | 'activate_browser_focused_control'
  | 'open_browser_focused_link_new_tab'
  | 'copy_browser_focused_link_url'
  | 'copy_browser_focused_link_markdown'
  | 'browser_focused_field_status'
  | 'copy_browser_focused_field_value'
  | 'copy_browser_focused_field_selection'
  | 'browser_focused_field_selection_status'
  | 'browser_focused_field_validation'
  | 'browser_focused_field_options'
  | 'paste_clipboard_to_browser_focused_field'
  | 'clear_browser_focused_field'
  | 'select_browser_focused_radio'
  // Dashboards and reminders.
  | 'open_stripe_dashboard'
  | 'open_google_ads'
  /** Answered by the window itself, never sent. */
  | 'check_google_ads_integration'
  | 'open_reminders'

type SoundAction =
  | { kind: 'spotify_play'; query?: string }
  | { kind: 'spotify_control'; action: string }
  /** `volume` is absolute and wins over the relative `delta`. */
  | { kind: 'spotify_volume'; volume?: number; delta?: number }
  | { kind: 'system_volume'; volume?: number; delta?: number; muted?: boolean }

type OpeningAction =
  | {
      kind: 'open_app' | 'open_site' | 'open_system_setting' | 'open_browser_page' | 'open_clipboard_path_app'
      target: string
    }
  | { kind: 'open_url'; url: string }
  | { kind: 'search_web' | 'find_in_page'; query: string }

/** Without `execute` a run is only planned. */
type TeamLoopAction =
  | {
      kind: 'copy_orchestration_context' | 'orchestration_status' | 'orchestration_always_on_status'
      projectPath?: string
    }
  | { kind: 'orchestration_run_once'; projectPath?: string; execute?: boolean; limit?: number }
  | {
      kind: 'orchestration_run_goal_budget'
      projectPath?: string
      execute?: boolean
      ticks?: number
      limit?: number
      intervalMinutes?: number
    }
  | {
      kind: 'orchestration_run_duration'
      projectPath?: string
      execute?: boolean
      minutes?: number
      limit?: number
      intervalMinutes?: number
    }
  | { kind: 'orchestration_duration_control'; projectPath?: string; action: 'status' | 'stop' }
  | { kind: 'orchestration_control'; projectPath?: string; action: 'pause' | 'resume' }

type InputAction =
  | { kind: 'press_key' | 'scroll_page'; target: string; count?: number }
  | {
      kind:
        | 'keyboard_shortcut'
        | 'mouse_move'
        | 'mouse_window_move'
        | 'mouse_drag_to'
        | 'mouse_window_drag_to'
        | 'window_control'
        | 'window_arrange'
      target: string
    }
  | { kind: 'spotlight_search_query' | 'menu_search_query'; query: string }
  | { kind: 'go_to_folder_query'; path: string }
  | { kind: 'type_text' | 'write_clipboard'; text: string }
  | {
      kind: 'mouse_nudge' | 'mouse_wheel_scroll' | 'mouse_window_wheel_scroll' | 'mouse_drag'
      direction: Side
      count?: number
    }
  | { kind: 'mouse_click_current'; action?: Click }
  | { kind: 'mouse_click' | 'mouse_window_click'; target: string; action?: Click }
  | { kind: 'mouse_drag_between' | 'mouse_window_drag_between'; from: string; target: string }

type FinderAction =
  | { kind: 'open_folder' | 'open_project_app'; target: string; projectPath?: string }
  | { kind: 'open_selected_file_app' | 'open_finder_location_app'; target: string }
  | { kind: 'finder_window_control'; target: 'new_window' | 'new_tab' }
  | { kind: 'finder_search'; query: string }
  | { kind: 'copy_project_path'; projectPath?: string }

type HeadingLevel = 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6'

type PageFocusAction =
  | {
      kind: 'focus_browser_heading'
      target: 'first_heading' | 'next_heading' | HeadingLevel | `next_${HeadingLevel}`
    }
  | {
      kind: 'focus_browser_landmark'
      target:
        | 'first_landmark'
        | 'next_landmark'
        | 'main'
        | 'navigation'
        | 'search'
        | 'banner'
        | 'contentinfo'
        | 'complementary'
        | 'region'
        | 'form'
    }
  | { kind: 'focus_browser_page_control'; target: `${'first' | 'next'}_${'control' | 'button' | 'link'}` }
  | { kind: 'focus_browser_form_field'; target: `${'first' | 'next'}_${'empty' | 'required' | 'invalid'}` }
  | {
      kind: 'focus_browser_named_heading' | 'focus_browser_control' | 'focus_browser_named_page_control'
      query: string
    }

/** `query` is the control's name. */
type PageControlAction = {
  kind:
    | 'browser_named_page_control_status'
    | 'activate_browser_named_page_control'
    | 'open_browser_named_link_new_tab'
    | 'copy_browser_named_link_url'
    | 'copy_browser_named_link_markdown'
  query: string
}

/** `query` is the field's name or label. */
type PageFieldAction =
  | {
      kind:
        | 'browser_named_field_status'
        | 'copy_browser_named_field_value'
        | 'copy_browser_named_field_selection'
        | 'browser_named_field_selection_status'
        | 'browser_named_field_validation'
        | 'browser_named_field_options'
        | 'delete_browser_named_field_selection'
        | 'paste_clipboard_to_browser_named_field'
        | 'clear_browser_named_field'
        | 'select_browser_named_radio'
      query: string
    }
  | { kind: 'set_browser_focused_field_option' | 'set_browser_focused_field_text'; text: string }
  | {
      kind:
        | 'set_browser_named_field_option'
        | 'set_browser_named_field_text'
        | 'replace_browser_named_field_selection'
      query: string
      text: string
    }
  | { kind: 'replace_browser_focused_field_selection'; text: string }
  | { kind: 'step_browser_focused_field_option'; direction: 'next' | 'previous' }
  | { kind: 'step_browser_named_field_option'; query: string; direction: 'next' | 'previous' }
  | { kind: 'select_browser_focused_field_text'; target: 'all' | 'start' | 'end' }
  | { kind: 'select_browser_named_field_text'; query: string; target: 'all' }
  | { kind: 'move_browser_focused_field_cursor'; target: 'start' | 'end' }
  | { kind: 'move_browser_named_field_cursor'; query: string; target: 'start' | 'end' }
  | { kind: 'insert_browser_focused_field_text'; text: string; position?: 'cursor' | 'start' | 'end' }
  | { kind: 'insert_browser_named_field_text'; query: string; text: string; position: 'start' | 'end' }
  | {
      kind: 'delete_browser_focused_field_text'
      target: 'selection' | `${'previous' | 'next'}_${'character' | 'word'}`
    }
  | { kind: 'delete_browser_named_field_text'; query: string; target: EdgeOfText }
  | { kind: 'replace_browser_named_field_text'; query: string; target: EdgeOfText; text: string }
  /** Without `checked` it is toggled. */
  | { kind: 'toggle_browser_focused_checkable'; checked?: boolean }
  | { kind: 'toggle_browser_named_checkable'; query: string; checked?: boolean }
  | { kind: 'step_browser_focused_field'; direction: 'up' | 'down'; count?: number }
  | { kind: 'step_browser_named_field'; query: string; direction: 'up' | 'down'; count?: number }

type EdgeOfText = `${'first' | 'last'}_${'character' | 'word'}`

type CalendarAction =
  | {
      kind: 'calendar_search'
      query: string
      /** How many days ahead. */
      days?: number
      targetDateIso?: string
      /** Who speaks there, instead of what and when it is. */
      wantsSpeakers?: boolean
    }
  | { kind: 'create_reminder'; title: string; dueAtIso?: string; openAfterCreate?: boolean }
