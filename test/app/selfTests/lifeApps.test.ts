import { expect } from 'vitest'
import { accountsOf } from '../../fakes/backend/connectedAccounts'
import { personOf } from '../../fakes/backend/tokens'
import { runSelfTests } from '../../support/selfTests'

runSelfTests({
  'the inbox and the calendar work, and only the archive that was not undone reaches the mailbox': {
    name: 'LIFE_APPS_REAL_SURFACE',
    async prepare({ signIn }) {
      const { requests, computers } = await signIn()
      const { mails } = accountsOf({ computers, person: personOf('ann') }).google[0]!
      // The newest mail is archived, and the one about lunch is searched for afterwards.
      mails.unshift({ ...structuredClone(mails[1]!), id: 'newest', date: new Date().toUTCString() })
      return ({ committedArchiveId }) =>
        expect(requests.map(({ route }) => route).filter(route => route.endsWith('/archive'))).toEqual([
          `POST /api/integrations/gmail/messages/${committedArchiveId}/archive`,
        ])
    },
    result: {
      ok: true,
      inboxConnected: true,
      archivedInstantly: true,
      toastVisible: true,
      undoRestored: true,
      detailReady: true,
      detailFontOk: true,
      calendarConnected: true,
    },
  },
})
