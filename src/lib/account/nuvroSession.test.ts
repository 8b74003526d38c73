import { existsSync, statSync } from 'node:fs'
import { expect, test } from 'vitest'
import { cut, json, refuse } from '../../../test/fakes/backend/answers'
import { signInOf } from '../../../test/fakes/backend/tokens'
import { accountAtWork } from '../../../test/support/account'

const DAY = 24 * 60 * 60
const MINUTE = 60_000
const renewal = 'POST /api/auth/refresh'

test('a sign-in that lapses in seconds is renewed once, before anybody gets it', async () => {
  const { tarquen, backend, telemetry, credentialsPath, ...files } = await accountAtWork()
  const old = signInOf('ann', { expiresInS: 30 })
  files.writeCredentials({ ...old, access_token: 'stale', theme: 'dark' })

  const [config, other] = await Promise.all([tarquen.getConfig(), tarquen.getConfig()])
  expect(config).toMatchObject({ signedIn: true, signInExpired: false, userEmail: 'ann@nuvro.example' })
  expect(other).toEqual(config)
  expect(config).not.toHaveProperty('authToken')
  expect(backend.requests.map(({ route, body, token }) => [route, body, token])).toEqual([
    [renewal, { refresh_token: old.refresh_token }, undefined],
  ])

  const saved = files.readCredentials()
  expect(saved).toMatchObject({ theme: 'dark', access_token: 'stale', user_id: 'ann' })
  expect(saved.token).not.toBe(old.token)
  expect(saved.refresh_token).not.toBe(old.refresh_token)
  expect(statSync(credentialsPath).mode & 0o777).toBe(0o600)
  expect(telemetry.at(-1)).toMatchObject({ kind: 'nuvro_session_renew', trigger: 'config_expired', ok: true })
  expect(JSON.stringify(telemetry)).not.toContain(saved.token)
})

test.each([
  ['three days', 3 * DAY, ['config']],
  ['eight days', 8 * DAY, []],
])('a sign-in with %s to go is used as it is', async (_, expiresInS, renewedBy) => {
  const { account, telemetry, writeCredentials } = await accountAtWork()
  const signIn = signInOf('ann', { expiresInS })
  writeCredentials(signIn)
  expect(await account.getConfigPayloadAsync()).toMatchObject({ authToken: signIn.token })
  // Joins the renewal that goes on in the background.
  await account.nuvroSession.ensureFresh(await account.loadNuvroCredsAsync())
  expect(telemetry.map(({ trigger }) => trigger).filter(Boolean)).toEqual(renewedBy)
})

test('a renewal that the backend refuses is not tried again: only a new sign-in helps', async () => {
  const { tarquen, account, client, requestsTo, writeCredentials } = await accountAtWork()
  const signIn = signInOf('ann', { expiresInS: -1, refreshExpiresInS: -1 })
  writeCredentials(signIn)
  expect(await tarquen.getConfig()).toMatchObject({ signedIn: false, signInExpired: true })
  const { backendUrl, authToken } = await account.getConfigPayloadAsync()
  const call = client.apiJson(backendUrl, '/api/profile/me', { token: authToken })
  await expect(call).rejects.toMatchObject({ statusCode: 401, signInExpired: true })
  expect(requestsTo(renewal)).toHaveLength(1)
  expect(requestsTo('/api/profile/me')).toHaveLength(1)
})

test('without a network the sign-in stays, and the next renewal waits five minutes', async () => {
  const { tarquen, backend, clock, requestsTo, writeCredentials } = await accountAtWork()
  writeCredentials(signInOf('ann', { expiresInS: 30 }))
  backend.next(renewal, cut())
  for (const minutes of [0, 1, 4]) {
    clock.ahead = minutes * MINUTE
    expect(await tarquen.getConfig()).toMatchObject({ signedIn: true, signInExpired: false })
  }
  expect(requestsTo(renewal)).toHaveLength(1)
  clock.ahead = 5 * MINUTE
  await tarquen.getConfig()
  expect(requestsTo(renewal)).toHaveLength(2)
})

test('a clock that runs far ahead leads to one renewal an hour', async () => {
  const { tarquen, clock, requestsTo, writeCredentials } = await accountAtWork()
  writeCredentials(signInOf('ann'))
  for (const minutes of [0, 10, 59, 61]) {
    clock.ahead = 365 * DAY * 1000 + minutes * MINUTE
    await tarquen.getConfig()
  }
  expect(requestsTo(renewal)).toHaveLength(2)
})

test('what the command-line tool does meanwhile counts', async () => {
  const { account, backend, requestsTo, writeCredentials, readCredentials, ...rest } = await accountAtWork()
  const lapsing = signInOf('ann', { expiresInS: 30 })
  const newer = signInOf('ann')
  const { token, refresh_token: refreshToken } = lapsing

  writeCredentials(newer)
  expect(await account.nuvroSession.ensureFresh({ token, refreshToken })).toMatchObject({
    token: newer.token,
  })
  expect(requestsTo(renewal)).toHaveLength(0)

  const whileRenewing = (change: () => void) =>
    backend.next(renewal, response => {
      change()
      json({ access_token: 'late' })(response)
    })
  writeCredentials(lapsing)
  whileRenewing(() => writeCredentials(newer))
  const force = { force: true }
  expect(await account.nuvroSession.ensureFresh({ token, refreshToken }, force)).toMatchObject({
    token: newer.token,
  })
  expect(readCredentials()).toEqual(newer)

  writeCredentials(lapsing)
  let loggedOut: Promise<unknown> | undefined
  whileRenewing(() => {
    loggedOut = rest.tarquen.logoutNuvro()
  })
  await account.nuvroSession.ensureFresh({ token, refreshToken }, force)
  expect(existsSync(rest.credentialsPath)).toBe(false)
  await loggedOut
  expect(await rest.tarquen.getConfig()).toMatchObject({ signedIn: false })
})

test('a request refused for an expired token is sent once more, with the renewed one', async () => {
  const { client, backend, requestsTo, writeCredentials } = await accountAtWork()
  const signIn = signInOf('ann')
  writeCredentials(signIn)
  const profile = (token: string) => client.apiJson(backend.url, '/api/profile/me', { token })
  const expired = refuse(401, 'Token expired')

  backend.next('GET /api/profile/me', expired)
  expect(await profile(signIn.token)).toMatchObject({ id: 'ann' })
  expect(requestsTo(renewal)).toHaveLength(1)

  // The old token again: the renewed one is known by now.
  backend.next('GET /api/profile/me', expired, expired)
  await expect(profile(signIn.token)).rejects.toMatchObject({ signInExpired: true })
  expect(requestsTo(renewal)).toHaveLength(1)
  expect(requestsTo('/api/profile/me')).toHaveLength(4)

  backend.next('GET /api/profile/me', expired)
  await expect(profile(signInOf('ben').token)).rejects.not.toHaveProperty('signInExpired', true)
  expect(requestsTo('/api/profile/me')).toHaveLength(5)
})

test('a token from the environment is used as it is', async () => {
  const { token } = signInOf('ben', { expiresInS: -1 })
  const { tarquen, client, backend, requestsTo, writeCredentials } = await accountAtWork({
    env: { TARQUEN_AUTH_TOKEN: token },
  })
  writeCredentials(signInOf('ann', { expiresInS: 30 }))
  const config = await tarquen.getConfig()
  expect(config).toMatchObject({ signedIn: true, userId: 'ann' })
  expect(JSON.stringify(config)).not.toContain(token)
  await expect(client.apiJson(backend.url, '/api/profile/me', { token })).rejects.toThrow('Token expired')
  expect(requestsTo(renewal)).toHaveLength(0)
})

test.each([
  ['succeeds', json({ access_token: 'late' })],
  ['fails', cut()],
])('who signs in during a renewal that %s does not get the request of the one before', async (_, answer) => {
  const { client, backend, requestsTo, writeCredentials } = await accountAtWork()
  const { token } = signInOf('ann')
  writeCredentials({ ...signInOf('ann'), token })
  backend.next('GET /api/profile/me', refuse(401, 'Token expired'))
  backend.next(renewal, response => {
    writeCredentials(signInOf('ben'))
    answer(response)
  })
  await expect(client.apiJson(backend.url, '/api/profile/me', { token })).rejects.toThrow('Token expired')
  expect(requestsTo('/api/profile/me').map(request => request.token)).toEqual([token])
})

test('who signs out during a renewal that fails is signed out', async () => {
  const { tarquen, backend, writeCredentials } = await accountAtWork()
  writeCredentials(signInOf('ann', { expiresInS: 30 }))
  backend.next(renewal, response => void tarquen.logoutNuvro().then(() => cut()(response)))
  expect(await tarquen.getConfig()).toMatchObject({ signedIn: false })
})
