import { contribution as account } from '../account/contribution'
import { contribution as ambient } from '../ambient/contribution'
import { contribution as apps } from '../apps/contribution'
import { contribution as appPanes } from '../apps/panes/contribution'
import { contribution as whiteboard } from '../apps/whiteboard/contribution'
import { contribution as browser } from '../browser/contribution'
import { contribution as chat } from '../chat/contribution'
import { contribution as cloudFolders } from '../cloudFolders/contribution'
import { contribution as computerUse } from '../computerUse/contribution'
import { contribution as docs } from '../docs/contribution'
import { contribution as engines } from '../engines/contribution'
import { contribution as feed } from '../feed/contribution'
import { contribution as files } from '../files/contribution'
import { contribution as homePlayer } from '../homePlayer/contribution'
import { contribution as integrations } from '../integrations/contribution'
import { contribution as look } from '../look/contribution'
import { contribution as members } from '../members/contribution'
import { contribution as notifications } from '../notifications/contribution'
import { contribution as onboarding } from '../onboarding/contribution'
import { contribution as orb } from '../orb/contribution'
import { contribution as orbTabs } from '../orb/tabs/contribution'
import { contribution as pains } from '../pains/contribution'
import { contribution as productCli } from '../productCli/contribution'
import { contribution as projects } from '../projects/contribution'
import { contribution as security } from '../security/contribution'
import { contribution as settings } from '../settings/contribution'
import { contribution as tasks } from '../tasks/contribution'
import { contribution as commander } from '../teamHub/commander/contribution'
import { contribution as teamHub } from '../teamHub/contribution'
import { contribution as terminal } from '../terminal/contribution'
import { contribution as updates } from '../updates/contribution'
import { contribution as voice } from '../voice/contribution'
import { contribution as frame } from './contribution'
import type { Contribution } from './slots/contribution'

/** Every area that shows something in a window. What shares a slot stands there in this order. */
// biome-ignore format: one line for each area
export const contributions: readonly Contribution[] = [
  projects,
  cloudFolders,
  frame,
  chat,
  appPanes,
  whiteboard,
  orbTabs,
  members,
  docs,
  engines,
  files,
  terminal,
  tasks,
  feed,
  apps,
  orb,
  account,
  updates,
  notifications,
  settings,
  onboarding,
  look,
  productCli,
  computerUse,
  browser,
  security,
  teamHub,
  voice,
  integrations,
  // What is private is kept here before a fix run or the Commander can pass it on.
  homePlayer,
  pains,
  commander,
  ambient,
]
