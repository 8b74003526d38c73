/**
 * Every member of the bridge that has a channel. The page's object, its types, the main side's registration and the
 * checks all follow from this table. `windowTarget`, the one member without a channel, is added in `page.ts`.
 */
import { account } from './account'
import { ambient } from './ambient'
import { apps } from './apps'
import { browser } from './browser'
import { chat } from './chat'
import { computerUse } from './computerUse'
import { engines } from './engines'
import { feed } from './feed'
import { files } from './files'
import { home } from './home'
import { integrations } from './integrations'
import { projects } from './projects'
import { tasks } from './tasks'
import { team } from './team'
import { teamHub } from './teamHub'
import { terminal } from './terminal'
import { threads } from './threads'
import { voice } from './voice'
import { windows } from './windows'
import { world } from './world'

export const members = {
  ...windows,
  ...account,
  ...engines,
  ...chat,
  ...threads,
  ...projects,
  ...team,
  ...teamHub,
  ...tasks,
  ...feed,
  ...integrations,
  ...voice,
  ...ambient,
  ...home,
  ...browser,
  ...terminal,
  ...files,
  ...apps,
  ...world,
  ...computerUse,
}

export type Members = typeof members
export type MemberName = keyof Members
