/** A turn of Dovuvuru, the orb, in its desk: visible to the person, or in the background. */
import type { Backend, Project } from '../../types'
import type { Chats, EngineDefaults, SendOptions } from '../chat/model'
import { untilIdle } from '../chat/model/untilIdle'
import type { Navigation } from '../frame/navigation/navigation'
import { perWindow } from '../frame/workbench/perWindow'

export interface DovuvuruOptions
  extends Pick<
    SendOptions,
    'onBackgroundStart' | 'onBackgroundModel' | 'onTextDelta' | 'onServerOptions' | 'onBackgroundResult'
  > {
  background?: boolean
  /** Gives the run its own chat of this name, which is archived afterwards. */
  label?: string
  history?: readonly { q: string; a: string }[]
}

export interface DovuvuruNeeds {
  chats: Pick<Chats, 'state' | 'send' | 'loadThreads'>
  navigation: Pick<Navigation, 'state' | 'go'>
  findProject: (projectId: string) => Pick<Project, 'id' | 'name' | 'path'> | undefined
  engineDefaults: () => Pick<EngineDefaults, 'backend' | 'claudeModel'>
  archive: (projectId: string, threadId: string) => Promise<unknown>
}

const NO_PROJECT = 'Set up Dovuvuru first, then I can work from here.'
const TAKEN_BACK = 'You took that back before I began.'
const MANNER = [
  "You are Dovuvuru, the orb: the person's commander inside Nuvro Desktop.",
  'Your reply is shown as game dialogue boxes of one or two sentences, advanced with Enter.',
  'Answer first. Let each sentence stand alone, and stay under 6 sentences unless depth is asked for.',
  'Use light markdown only: no headings, tables or long paragraphs.',
  "Do a commander's work: clarify, organize, act or delegate.",
  'Size the work aloud: a quick task now, or a long mission.',
  'When the ask is ambiguous, ask one sharp question.',
  'Never echo the command.',
  'End with one final line, "OPTIONS: [first move, second move]": two to four tappable next moves, each under seven words and phrased as the person\'s command. They become buttons.',
]

export const dovuvuruOf = perWindow(workbench => {
  const { bridge, chats, navigation, projects, engines } = workbench
  return createDovuvuru({
    chats,
    navigation,
    findProject: projects.find,
    engineDefaults: () => engines.state.getState().defaults,
    archive: (projectId, threadId) => bridge.archiveThread(projectId, threadId, true),
  })
})

export function createDovuvuru({ chats, navigation, findProject, engineDefaults, archive }: DovuvuruNeeds) {
  const place = () => navigation.state.getState().place

  async function runDovuvuruTurn(
    text: string,
    engine: Backend = engineDefaults().backend,
    { background, label, history = [], onBackgroundResult, ...callbacks }: DovuvuruOptions = {},
  ): Promise<string> {
    const project = findProject(place().projectId)
    if (!project) {
      onBackgroundResult?.(NO_PROJECT)
      return NO_PROJECT
    }
    const deskKey = `desk_${project.id}_dovuvuru${label ? `_bg_${slugOf(label) || slugOf(text)}` : ''}`
    const earlier = history.flatMap(({ q, a }) => [`User asked: ${q}`, `You answered: ${a}`])
    const modelText = [
      ...MANNER,
      `Active project: ${project.name || 'Dovuvuru'}`,
      `Project path: ${project.path || 'unknown'}`,
      ...(earlier.length > 0
        ? ['', 'Earlier in this conversation (oldest first) — follow-ups refer to these answers:', ...earlier]
        : []),
      '',
      text,
    ].join('\n')

    let labels: string[] = []
    if (!background) navigation.go({ mainView: 'dovuvuru', projectId: project.id })
    // While another turn runs, `send` returns at once and the reply comes later.
    const prose = await new Promise<string>((onBackgroundResult, reject) => {
      const options: SendOptions = {
        ...callbacks,
        onBackgroundResult,
        finishReply(message) {
          labels = message.serverOptions?.map(option => option.label) ?? []
          return message
        },
        modelText,
        targetBackend: engine,
        targetClaudeModel: engine === 'claude' ? engineDefaults().claudeModel : undefined,
        threadTitle: label ? `Dovuvuru: ${label}` : 'Dovuvuru',
        statusLabel: background ? 'Dovuvuru is working in the background' : 'Dovuvuru is setting up context',
        nuvroContext: { deskKey },
      }
      chats
        .send(text, [], project.id, deskKey, options)
        .then(async said => {
          if (!said) await untilIdle(chats.state, deskKey)
          onBackgroundResult(said || TAKEN_BACK)
        })
        .catch(reject)
    })
    // The chat has turned the closing line into chips. It is restored for callers, who make moves of it.
    const reply = labels.length > 0 ? `${prose}\nOPTIONS: ${JSON.stringify(labels)}` : prose
    if (background) onBackgroundResult?.(reply)
    // A failure to archive must not lose the reply.
    if (label)
      await archive(project.id, deskKey)
        .then(() => chats.loadThreads(project.id))
        .catch(() => {})
    return reply
  }

  return { runDovuvuruTurn }
}

const slugOf = (text: string) =>
  text
    .toLowerCase()
    .match(/[a-z\d]+/g)
    ?.join('-')
    .slice(0, 40) ?? ''
