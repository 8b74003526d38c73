/** The message buses of a Linux desktop, with only what the shell needs. */
import type { EventEmitter } from 'node:events'
import type { Socket } from 'node:net'
import library from '@homebridge/dbus-native'

export interface Service {
  destination: string
  path: string
  interface: string
}

/**
 * An object's type signatures: for a method its arguments and its result, for a signal its arguments, for a property
 * its value.
 */
export interface InterfaceDescription {
  name: string
  methods: Record<string, [string, string]>
  signals: Record<string, [string]>
  properties: Record<string, string>
}

export interface Bus {
  /** Calls a method. Fails if nobody offers the service, or if the bus has gone. */
  call<Answer>(service: Service, member: string, signature?: string, body?: unknown[]): Promise<Answer>
  listen<Body extends unknown[]>(
    source: Omit<Service, 'destination'>,
    member: string,
    listener: (...body: Body) => void,
  ): Promise<void>
  offer(path: string, description: InterfaceDescription, implementation: object): void
  signal(source: Omit<Service, 'destination'>, member: string, signature?: string, body?: unknown[]): void
  close(): void
}

export const BUS_ITSELF: Service = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}

/** The bus library's client. Its own types lack most of this. */
interface Client {
  connection: EventEmitter & { stream: Socket }
  signals: EventEmitter
  invoke(message: object, answered: (error: { message: string } | null, answer: never) => void): void
  mangle(path: string, name: string, member: string): string
  exportInterface(implementation: object, path: string, description: InterfaceDescription): void
  sendSignal(path: string, name: string, member: string, signature?: string, body?: unknown[]): void
}
const { createClient } = library as unknown as { createClient(options: object): Client }

const ANSWER_WITHIN_MS = 10_000

/** Opens a new connection, which doesn't keep the process alive. Throws if the desktop has no such bus. */
export function connectBus(kind: 'session' | 'system'): Bus {
  const client = createClient(addressOf(kind))
  const { stream } = client.connection
  stream.unref()
  const gone = new Promise<never>((_, reject) => {
    client.connection.on('error', reject)
    stream.on('close', () => reject(new Error('The message bus has gone.')))
  })
  // Each call reports this error to its caller.
  gone.catch(() => {})

  function call<Answer>(service: Service, member: string, signature?: string, body?: unknown[]) {
    const answered = new Promise<Answer>((resolve, reject) => {
      setTimeout(() => reject(new Error(`${member}: no answer`)), ANSWER_WITHIN_MS).unref()
      client.invoke({ ...service, member, signature, body }, (error, answer) =>
        error ? reject(new Error(`${member}: ${error.message}`)) : resolve(answer),
      )
    })
    return Promise.race([gone, answered])
  }

  return {
    call,
    async listen({ path, interface: name }, member, listener) {
      client.signals.on(client.mangle(path, name, member), body => listener(...body))
      await call(BUS_ITSELF, 'AddMatch', 's', [`type='signal',interface='${name}',member='${member}'`])
    },
    offer: (path, description, implementation) => client.exportInterface(implementation, path, description),
    signal: ({ path, interface: name }, ...signal) => client.sendSignal(path, name, ...signal),
    close: () => void stream.destroy(),
  }
}

function addressOf(kind: 'session' | 'system'): object {
  const { DBUS_SESSION_BUS_ADDRESS, DBUS_SYSTEM_BUS_ADDRESS = 'unix:path=/run/dbus/system_bus_socket' } =
    process.env
  const busAddress = kind === 'session' ? DBUS_SESSION_BUS_ADDRESS : DBUS_SYSTEM_BUS_ADDRESS
  if (!busAddress) throw new Error('This desktop has no message bus.')
  // For an abstract socket, which has no file, the library needs a compiled package. Node.js doesn't.
  const abstract = /^unix:abstract=([^,;]+)/.exec(busAddress)?.[1]
  return abstract ? { socket: `\0${abstract}` } : { busAddress }
}
