import { type FormEvent, useEffect, useState } from 'react'
import type {
  ClaudeAccountActionResult,
  ClaudeAccountsStatus,
  CodexAccountActionResult,
  CodexAccountsStatus,
} from '../../../types'
import { useWorkbench } from '../../frame'
import { Badge, Command, Note, Row, useStatusActions } from '../../settings'
import { Button, TextField, useStableCallback } from '../../ui'
import { type LoginResult, pollEngineLoginStatus } from './pollEngineLoginStatus'

/** The person's accounts with an engine: which one chats use, and the engine's own sign-in. */
export function EngineAccounts({ engine }: { engine: 'claude' | 'codex' }) {
  const { bridge, engines } = useWorkbench()
  const {
    status: accounts,
    isBusy,
    error,
    setStatus,
    act,
  } = useStatusActions<ClaudeAccountsStatus | CodexAccountsStatus | undefined>()
  const [login, setLogin] = useState<LoginResult>()
  const [label, setLabel] = useState('')
  const isClaude = engine === 'claude'

  function show(answer: ClaudeAccountActionResult | CodexAccountActionResult): void {
    if (!answer.ok) throw new Error(answer.error)
    setStatus(('claude' in answer ? answer.claude : 'codex' in answer ? answer.codex : undefined)?.accounts)
  }

  const list = useStableCallback(async () =>
    show(await (isClaude ? bridge.listClaudeAccounts() : bridge.listCodexAccounts({}))),
  )
  const refreshAccounts = useStableCallback(() => Promise.all([list(), engines.refreshReadiness()]))
  useEffect(() => void act(list, 'Could not list the accounts.'), [act, list])

  const loginId = login?.pending ? login.loginId : undefined
  useEffect(() => {
    if (loginId) return pollEngineLoginStatus({ bridge, engine, loginId, show: setLogin, refreshAccounts })
  }, [bridge, engine, loginId, refreshAccounts])

  const signIn = (profile: { profileId: string } | { label: string }) =>
    act(async () => {
      setLogin(undefined)
      const started = await (isClaude ? bridge.startClaudeLogin(profile) : bridge.startCodexLogin(profile))
      setLogin(started)
      if (started.ok && !started.pending) await refreshAccounts()
    }, 'Could not start the sign-in.')

  const switchTo = (profileId: string) =>
    act(async () => {
      show(await (isClaude ? bridge.switchClaudeAccount : bridge.switchCodexAccount)({ profileId }))
      void engines.refreshReadiness()
    }, 'Could not switch the account.')

  function add(event: FormEvent): void {
    event.preventDefault()
    void signIn({ label: label.trim() })
  }

  const isWorking = isBusy || loginId !== undefined
  return (
    <>
      {accounts?.profiles.map(({ id, label, auth, authDetail }) => (
        <Row
          key={id}
          title={
            <>
              {label} {id === accounts.activeProfileId && <Badge>In use</Badge>}
            </>
          }
          detail={auth === false ? 'Not signed in' : authDetail}
          controls={
            <>
              {id !== accounts.activeProfileId && (
                <Button size="small" busy={isWorking} onClick={() => switchTo(id)}>
                  Use
                </Button>
              )}
              <Button size="small" busy={isWorking} onClick={() => signIn({ profileId: id })}>
                {auth ? 'Sign in again' : 'Sign in'}
              </Button>
            </>
          }
        />
      ))}
      {accounts && (
        <form className="settings-form" onSubmit={add}>
          <TextField
            label="Account label"
            hidesLabel
            placeholder="Another account, such as Work"
            value={label}
            onChange={({ target }) => setLabel(target.value)}
          />
          <Button type="submit" busy={isWorking} disabled={!label.trim()}>
            Add account
          </Button>
        </form>
      )}
      <Note>
        {login?.pending
          ? 'Finish signing in in your browser.'
          : isBusy && !accounts && 'Reading the accounts…'}
      </Note>
      {login?.pending && login.output && <Command>{login.output}</Command>}
      {login && !login.pending && (
        <Note tone={login.ok ? 'success' : 'danger'}>
          {login.ok ? 'Signed in.' : login.error || 'The sign-in did not finish.'}
        </Note>
      )}
      <Note tone="danger">{error}</Note>
    </>
  )
}
