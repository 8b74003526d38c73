import type { Answer, MainBridge, Payload, RequestName } from '../../../bridge/main'
import { refuse } from '../../lib/base/answers'
import { textOf } from '../../lib/base/json/fields'
import { sanitizeJsonText } from '../../lib/base/json/sanitizeJsonText'
import type { HomeTeammate } from '../../lib/homePlayer/homeTeammate'
import type { Page, PageMessage } from '../../lib/security/pages'
import type { HomeChatStartPayload, LocalModelFit } from '../../types'
import type { EngineRouter } from '../chat/router'

const UNSIGNED = { state: 'unsigned' } as const
const NO_FIT: LocalModelFit = {
  compatible: false,
  reasons: [{ code: 'untrusted', message: 'Untrusted window.' }],
  warnings: [],
  hardware: { chip: '', totalMemoryBytes: null, freeDiskBytes: null },
  models: [],
}

export interface HomePlayerNeeds extends Pick<EngineRouter, 'addLane'> {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  teammate: () => Promise<HomeTeammate>
}

/** The teammate's card, his chats, and his check of messages for the cloud. */
export function homePlayerFeature({ bridge, isTrustedSender, addLane, teammate }: HomePlayerNeeds): void {
  function answer<Name extends RequestName>(
    name: Name,
    ifUntrusted: Answer<Name>,
    work: (home: HomeTeammate, payload: Payload<Name>) => Promise<Answer<Name>>,
  ): void {
    bridge.handle(name, async (payload, message) =>
      isTrustedSender(message) ? work(await teammate(), payload) : ifUntrusted,
    )
  }

  answer('getHomePlayerStatus', UNSIGNED, home => home.status())
  answer('signHomePlayer', UNSIGNED, home => home.sign())
  // The same set-up, requested in the settings for lending this computer.
  answer('installLocalFleetModel', { ...UNSIGNED, installBlocked: 'Untrusted window.' }, home => home.sign())
  answer('cancelHomePlayerInstall', UNSIGNED, home => home.cancel())
  answer('getHomePlayerFit', NO_FIT, home => home.fitOfThisMac())
  answer('uninstallHomePlayer', refuse('Untrusted sender'), (home, asked) =>
    home.uninstall(asked?.confirmation),
  )
  answer('checkHomePrivate', { private: false, outcome: 'untrusted', ms: 0 }, (home, asked) =>
    home.checkPrivate(sanitizeJsonText(textOf(asked?.text))),
  )

  const startHomeChat = async (start: HomeChatStartPayload, page: Page) =>
    (await teammate()).startHomeChat(start, page)
  addLane({ name: 'home', starts: { startHomeChat } })
}
