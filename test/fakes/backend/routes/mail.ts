/** Gmail as the backend passes it on. What is archived, deleted, marked or sent stays so. */
import { randomUUID } from 'node:crypto'
import { htmlEmailToText } from '../../../../src/lib/integrations/mail/emailHtmlText'
import { refuse } from '../answers'
import { accountFor, accountsOf, type FakeGoogleAccount } from '../connectedAccounts'
import type { Mail } from '../mailboxes'
import type { Answer, RoutedCall, Routes } from '../routing'

const ACTIONS: Record<string, (labels: Set<string>) => unknown> = {
  archive: labels => labels.delete('in:inbox'),
  trash: labels => labels.add('in:trash'),
  read: labels => labels.delete('is:unread'),
  unread: labels => labels.add('is:unread'),
}

export const routes: Routes = {
  'GET /api/integrations/gmail/messages': inMailbox(({ mails }, { query }) => {
    const words = (query.get('q') ?? '').toLowerCase().split(/\s+/)
    const found = mails.filter(
      mail => !mail.labels.has('in:trash') && words.every(word => matches(mail, word)),
    )
    return { messages: found.slice(0, Number(query.get('max_results'))).map(asRow), count: found.length }
  }),
  'GET /api/integrations/gmail/messages/:id': onMail(mail => ({ ...mail, labels: [...mail.labels] })),
  'POST /api/integrations/gmail/messages/:id/:action': onMail(({ labels }, { params: { action = '' } }) => {
    ACTIONS[action]?.(labels)
    return action in ACTIONS ? { ok: true } : refuse(404, 'Not found')
  }),
  'POST /api/integrations/gmail/send': inMailbox(({ mails, email }, { body }) => {
    const id = randomUUID()
    const date = new Date().toUTCString()
    mails.unshift({ thread_id: id, ...body, id, from: email, date, labels: new Set(['in:sent']) } as Mail)
    return { id }
  }),
}

function inMailbox(answer: (account: FakeGoogleAccount, call: RoutedCall) => Answer) {
  return (call: RoutedCall) => {
    const account = accountFor(
      accountsOf(call),
      'gmail',
      call.query.get('account_id') ?? call.body.account_id,
    )
    return account ? answer(account, call) : refuse(400, 'Gmail is not connected.')
  }
}

function onMail(answer: (mail: Mail, call: RoutedCall) => Answer) {
  return inMailbox(({ mails }, call) => {
    const mail = mails.find(({ id }) => id === call.params.id)
    return mail ? answer(mail, call) : refuse(404, 'Message not found')
  })
}

function matches({ from, subject, body, labels }: Mail, word: string): boolean {
  if (word.startsWith('from:')) return from.toLowerCase().includes(word.slice('from:'.length))
  return labels.has(word) || `${from} ${subject} ${body}`.toLowerCase().includes(word)
}

function asRow({ id, thread_id, from, to, subject, date, body }: Mail) {
  return { id, thread_id, from, to, subject, date, snippet: htmlEmailToText(body).slice(0, 160) }
}
