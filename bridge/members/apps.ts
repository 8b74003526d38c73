import type {
  AppDescriptor,
  AppExperience,
  AppScreenAnswer,
  ClockRequest,
  ClockResult,
  Divuved99Request,
  Divuved99Result,
  LocalAppRow,
  LocalAppSchema,
  Outcome,
  PaneArgs,
  PaneRequest,
  PaneResult,
  Result,
  StudioResult,
} from '../../src/types'
import { bareEvent, event, oneWay, request } from '../kinds'

interface AppAddress {
  projectPath: string
  slug: string
}

/** What can have an experience: three things that share one channel. The handler tells them apart by their shape. */
type ExperienceOf = string | AppAddress | { docPath: string }

/** Apps: the catalogue, their screens, the person's own lists, and the built-in apps. */
export const apps = {
  listApps: request<{ projectPath?: string }, Result<{ apps: AppDescriptor[] }>>().args('projectPath'),
  getAppExperience: request<ExperienceOf, AppScreenAnswer>()
    .on('tarquen:app-experience')
    .from((slug: string, projectPath?: string) => (projectPath ? { slug, projectPath } : slug)),
  getDocAppExperience: request<ExperienceOf, Result<{ experience: AppExperience | null; source?: 'doc' }>>()
    .on('tarquen:app-experience')
    .from((docPath: string) => ({ docPath })),
  generateAppExperience: request<
    { slug: string; request: string; projectPath?: string },
    Result<{ experience?: AppExperience | null }>
  >()
    .on('tarquen:app-generate-experience')
    .args('slug', 'request', 'projectPath'),
  blockLlm: request<{ prompt: string }, Result<{ text?: string }>>().args('prompt'),
  blockImage: request<{ prompt: string }, Result<{ dataUrl?: string }>>().args('prompt'),

  // Apps that only store entries, and are made from a plain request.
  getLocalApp: request<AppAddress, Result<{ schema?: LocalAppSchema; rows?: LocalAppRow[] }>>().args(
    'projectPath',
    'slug',
  ),
  mutateLocalApp: request<
    AppAddress & {
      op: 'add' | 'edit' | 'archive' | 'restore' | 'read' | 'unread'
      values?: Record<string, string>
      id?: string
    },
    Result<{ rows?: LocalAppRow[] }>
  >(),
  createLocalApp: request<
    { projectPath: string; request: string },
    Result<{ app?: AppDescriptor; unsupported?: boolean }>
  >().args('projectPath', 'request'),

  getAppsNavigation: request<
    { projectPath: string },
    Partial<Result> & { active?: boolean; slug?: string | null }
  >().args('projectPath'),
  saveAppsNavigation: request<
    { projectPath: string; state: { active: boolean; slug: string | null } },
    Result | undefined
  >().args('projectPath', 'state'),

  // App panes that an engine controls: the main process asks, and the page that shows the pane answers.
  bindAppPane: request<{ pane: string; threadId: string } | null, boolean>().on('tarquen:app-pane-bind'),
  appPaneCommand: request<PaneArgs, PaneResult>(),
  onAppPaneAction: event<PaneRequest>(),
  replyAppPane: oneWay<{ id: string; result: PaneResult }>()
    .on('tarquen:app-pane-reply')
    .args('id', 'result'),

  // Built-in apps.
  studio: request<{ op: string } & Record<string, unknown>, StudioResult>(),
  zeroDizevudi: request<{ op: string } & Record<string, unknown>, unknown>(),
  divuved99: request<Divuved99Request, Divuved99Result>(),
  onDivuved99OpenRequest: bareEvent().held(),
  clock: request<ClockRequest, ClockResult>(),
  openPindrell: request<
    { projectPath: string },
    Outcome<{
      url: string
      page: string
      boardPath: string
      cliPath: string
      port: number
      clientId: string
    }>
  >(),
}
