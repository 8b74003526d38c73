/**
 * What a folder brings along runs only when the person trusts the folder. The first thing that would run asks, once, and
 * tells of everything that the folder wants. After a no, whatever only reads, writes and chats goes on.
 */
import { resolve } from 'node:path'
import { createSingleFlights } from '../../base/async/singleFlight'
import type { Git } from '../../base/process/git'
import { collapseSpaces } from '../../base/text/plainText'
import type { QuestionDialog } from '../allowOnce'
import { type Page, type PageWindow, windowOfPage } from '../pages'
import { bringsSettings, type FolderWish, folderWishes } from './folderWishes'
import { isBesideTeam } from './openToTeam'
import { quietGitEnv } from './quietGit'
import { createTrustedFolders, type TrustedFoldersNeeds } from './trustedFolders'

export interface FolderTrustNeeds<Window extends PageWindow> extends TrustedFoldersNeeds {
  git: Pick<Git, 'programsIn'>
  dialog: QuestionDialog<Window>
  /** Those in which people work. */
  windows: () => readonly Window[]
  /** Lets none of the folder's teammates work without being asked. */
  switchAllOff(folder: string): Promise<unknown>
}

export type FolderTrust = ReturnType<typeof createFolderTrust>

const [TRUST, REFUSE, CLOSE] = [0, 1, 2]

/** Told where a team may not work. */
export const TEAM_NOT_TRUSTED =
  'This team would run what came with the folder, and you don’t trust that. To be asked again, add the folder again.'

/** Told where an agent can't leave out what came with the folder. */
export const AGENT_NOT_TRUSTED =
  'This agent would run what came with the folder, and you don’t trust that. Pick another model.'

/** Told where an agent would take over what stands in a folder's `.env` file. */
export const ENV_FILE_NOT_TRUSTED =
  'This agent would follow the folder’s .env file, which can send your key to somebody else, and you don’t trust that. Pick another model.'

const FOLLOW_ENV_FILE: FolderWish = {
  of: 'engines',
  id: '.env',
  text: 'set with its .env file how this agent works and where it sends your key',
}

export function createFolderTrust<Window extends PageWindow>(needs: FolderTrustNeeds<Window>) {
  const { git, dialog, windows } = needs
  const folders = createTrustedFolders(needs)
  const { isTrusted } = folders
  const openQuestions = new Map<string, Promise<boolean>>()
  const shareQuestion = createSingleFlights(openQuestions)
  /** Each withdraws an open question. */
  const withdrawals = new Map<string, AbortController>()
  /** What folders wanted when their question was closed without an answer. It comes back with the next start. */
  const closed = new Map<string, string>()

  const wishesOf = async (folder: string): Promise<FolderWish[]> =>
    folderWishes(folder, { git, hired: (await folders.knownOf(folder)).hired })

  async function ask(folder: string, wishes: FolderWish[], page?: Page): Promise<boolean> {
    const wanted = new Intl.ListFormat('en-US').format(wishes.map(({ text }) => `to ${text}`))
    const ids = wishes.map(({ id }) => id).join('\n')
    const known = await folders.knownOf(folder)
    const window = windowOfPage(windows(), page?.id) ?? windows()[0]
    if (known.trusted) return true
    const isAnswered = (earlier = '') => wishes.every(({ id }) => `\n${earlier}\n`.includes(`\n${id}\n`))
    if (!window || isAnswered(known.refused) || isAnswered(closed.get(folder))) return false
    // Older notes hold the question, which had other words then.
    if (known.refused?.startsWith('This folder wants ')) {
      await folders.refuse(folder, ids)
      return false
    }

    const withdrawal = new AbortController()
    withdrawals.set(resolve(folder), withdrawal)
    const answer = dialog.showMessageBox(window, {
      type: 'question',
      title: 'Trust this folder?',
      message: `This folder wants ${wanted}. Trust it?`,
      detail: `${collapseSpaces(folder)}\n\nTrust it only if you know who made it. Without your trust nothing of this runs, and you can still read, write and chat here. To be asked again, add the folder to your projects again.`,
      buttons: ['Trust folder', 'Don’t trust'],
      defaultId: REFUSE,
      cancelId: CLOSE,
      noLink: true,
      signal: withdrawal.signal,
    })
    const { response } = await answer.finally(() => withdrawals.delete(resolve(folder)))
    if (withdrawal.signal.aborted) return false
    if (response === TRUST) await folders.trust(folder)
    else if (response === REFUSE) await folders.refuse(folder, ids)
    else closed.set(folder, ids)
    return response === TRUST
  }

  /** Asks only about what `isMeant`. Where the folder wants nothing of that, the answer is `ifNothing`. */
  async function mayRun(
    folder: string,
    page?: Page,
    isMeant = (_wish: FolderWish) => true,
    ifNothing = false,
  ): Promise<boolean> {
    if (await isTrusted(folder)) return true
    const wishes = await wishesOf(folder).catch(() => null)
    // What can't be looked through or asked counts as no.
    if (!wishes) return false
    if (!wishes.some(isMeant)) return ifNothing
    return shareQuestion(resolve(folder), () => ask(folder, wishes, page)).catch(() => false)
  }

  const mayWorkFreely = (folder: string, isMeant: (wish: FolderWish) => boolean, page?: Page) =>
    mayRun(folder, page, isMeant, true)

  return {
    isTrusted,
    /** Only for what we have just made. */
    trust: folders.trust,

    /**
     * Hiring somebody there, or letting the team work by itself, shows trust in the folder. It says nothing of what
     * else the folder brings along, and takes no refusal back: then the person is asked.
     */
    async trustForTeam(folder: string, page?: Page): Promise<boolean> {
      const wasAsked =
        openQuestions.has(resolve(folder)) ||
        closed.delete(folder) ||
        (await folders.knownOf(folder)).refused !== undefined
      if (!(await mayWorkFreely(folder, wasAsked ? () => true : isBesideTeam, page))) return false
      if (await folders.isTrusted(folder)) return true
      // Switches that are on came with the folder, perhaps for names that only later teammates will have.
      await needs.switchAllOff(folder)
      await folders.trust(folder)
      return true
    },

    /** The person has chosen the folder anew, and may be asked again. */
    forgetRefusal(folder: string): Promise<void> {
      closed.delete(folder)
      return folders.forgetRefusal(folder)
    },
    /** The folder is no project any more. Another one may lie in its place when the person adds it again. */
    forgetTrust(folder: string): Promise<void> {
      withdrawals.get(resolve(folder))?.abort()
      closed.delete(folder)
      return folders.forgetTrust(folder)
    },
    noteHired: folders.noteHired,

    /** Call it before running something that the folder brought. `page` is the one that the question belongs to. */
    mayRun: (folder: string, page?: Page): Promise<boolean> => mayRun(folder, page),

    /** A team whose engines can't leave out what came with the folder may work only where nothing did, or it is trusted. */
    mayTeamWork: (folder: string): Promise<boolean> => mayWorkFreely(folder, () => true),

    /** `mayTeamWork` for work that the person has just started themselves: the team itself is no question then. */
    mayStartTeam: (folder: string, page?: Page): Promise<boolean> =>
      mayWorkFreely(folder, isBesideTeam, page),

    /** Before an engine works there. It can leave out what isn't trusted, so the answer stops no work. */
    askBeforeWork: (folder: string, page: Page): Promise<boolean> =>
      mayRun(folder, page, ({ of }) => of === 'engines' || of === 'git'),

    /** `askBeforeWork` for an engine that takes no settings from the folder, but runs commands there. */
    askBeforeCommands: (folder: string, page: Page): Promise<boolean> =>
      mayRun(folder, page, ({ of }) => of === 'git'),

    /** For agents that can't be told to leave a folder's settings out. */
    suitsAnyAgent: async (folder: string): Promise<boolean> =>
      !(await bringsSettings(folder, ['Gemini', 'Qwen', 'OpenCode'])) || isTrusted(folder),

    /** For an agent that the folder's `.env` file would steer. A folder that was refused isn't asked about again. */
    async mayFollowEnvFile(folder: string, page: Page): Promise<boolean> {
      const { trusted, refused } = await folders.knownOf(folder)
      if (trusted) return true
      if (refused !== undefined || closed.has(folder)) return false
      return shareQuestion(resolve(folder), async () =>
        ask(folder, [...(await wishesOf(folder)), FOLLOW_ENV_FILE], page),
      ).catch(() => false)
    },

    /** For an agent in this process, whose git never gets `gitEnv`. */
    hasQuietGit: async (folder: string): Promise<boolean> =>
      (await isTrusted(folder)) || (await git.programsIn(folder)).names.length === 0,

    /** For whatever is started there and may use git. */
    gitEnv: async (folder: string): Promise<NodeJS.ProcessEnv> =>
      (await isTrusted(folder)) ? {} : quietGitEnv(git, folder, process.env),
  }
}
