/** The services that a turn may use, and what it may do in each without asking. The backend's contract can replace a row's actions. */

export const AUTHORITY_LEVELS = ['read_only', 'draft_only', 'approval_required', 'executable'] as const

/** By action. */
export type Authority = Record<string, (typeof AUTHORITY_LEVELS)[number]>

export interface Connector {
  id: string
  /** The fields of the integration status that tell whether it is connected, in the order in which they count. */
  keys: string[]
  name: string
  scopes: string[]
  authority: Authority
}

/** An action with an exclamation mark needs the person's approval; the others only read. */
const actions = (names: string): Authority =>
  Object.fromEntries(
    names
      .split(/\s+/)
      .map(name => (name.endsWith('!') ? [name.slice(0, -1), 'approval_required'] : [name, 'read_only'])),
  )

export const NUVRO2_CONNECTION_CAPS: readonly Connector[] = [
  {
    id: 'gmail',
    keys: ['gmail'],
    name: 'Gmail',
    scopes: ['mail'],
    authority: actions('list_messages get_thread get_message send_message!'),
  },
  {
    id: 'google-calendar',
    keys: ['google_calendar', 'google-calendar'],
    name: 'Google Calendar',
    scopes: ['calendar'],
    authority: actions('list_events get_event create_event! update_event! delete_event!'),
  },
  {
    id: 'google-drive',
    keys: ['google_drive', 'google-drive'],
    name: 'Google Drive',
    scopes: ['drive'],
    authority: actions(`list_files search_files get_file_metadata download_file create_spreadsheet!
      get_spreadsheet read_sheet upload_file! write_sheet! append_sheet! share_file! copy_file!`),
  },
  {
    id: 'google-docs',
    keys: ['google_docs', 'google_drive', 'google-drive'],
    name: 'Google Docs',
    scopes: ['docs'],
    authority: actions(
      'list_documents get_document export_text create_document! batch_update! replace_text!',
    ),
  },
  {
    id: 'github',
    keys: ['github'],
    name: 'GitHub',
    scopes: ['repos', 'issues', 'pull_requests'],
    authority:
      actions(`list_repos get_repo list_prs get_pr list_pr_files list_pr_reviews list_issues get_issue
      list_issue_comments list_branches list_commits get_commit compare_commits get_combined_status list_check_runs
      search_issues search_code list_contents get_file create_pr! create_pr_review! create_pr_comment! merge_pr!
      create_issue! update_issue! create_issue_comment! add_labels! create_branch! delete_branch! put_file!`),
  },
  {
    id: 'slack',
    keys: ['slack'],
    name: 'Slack',
    scopes: ['messages'],
    authority: actions(`list_channels get_channel_info list_messages search_messages get_thread_replies
      get_permalink open_dm post_message! schedule_message! send_dm!`),
  },
  {
    id: 'linear',
    keys: ['linear'],
    name: 'Linear',
    scopes: ['issues'],
    authority: actions(`get_viewer list_teams list_issues get_issue search_issues list_projects list_states
      list_labels create_issue! update_issue! add_comment!`),
  },
  {
    id: 'notion',
    keys: ['notion'],
    name: 'Notion',
    scopes: ['pages', 'databases'],
    authority: actions('search get_page create_page! update_page!'),
  },
  {
    id: 'hubspot',
    keys: ['hubspot'],
    name: 'HubSpot',
    scopes: ['crm'],
    authority: actions(`health_check list_contacts search_contacts list_companies search_companies list_deals
      search_deals list_owners list_pipelines create_contact! update_contact! create_company! update_company!
      create_deal! update_deal!`),
  },
]
