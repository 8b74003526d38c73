/** Makes this computer a device of the workspace. Its key is saved first, and then sent until there is an answer. */
import type { LocalFleetTaskView } from '../../../types'
import { listOf, recordOf } from '../../base/json/fields'
import { isUuid } from '../../base/text/identifiers'
import { isDefiniteRefusal, type Operation } from './operation'
import { newDeviceKey } from './recoveryRecord'
import { FleetFailure } from './views'

export async function register(operation: Operation): Promise<LocalFleetTaskView> {
  const { device, registrationPending, pendingDeviceKey } = operation.record
  if (device) return operation.view('ready')
  if (registrationPending && !pendingDeviceKey) return unregistered(operation)
  if (!(await operation.needs.homeAvailable()))
    return operation.refuse('blocked', 'Set up the local Home model before connecting this Mac.')

  const key = pendingDeviceKey ?? newDeviceKey()
  await operation.save({ registrationPending: true, pendingDeviceKey: key })
  try {
    const answer = await operation.call('/devices', {
      name: 'Nuvro Desktop Mac',
      engines: ['home'],
      device_key: key,
    })
    const id = answer.device_id
    const isOurs = answer.device_key === key && answer.workspace_id === operation.scope.workspaceId
    if (!isUuid(id) || !isOurs || !listOf(answer.engines).includes('home'))
      throw new FleetFailure('invalid_response')
    await operation.save({ device: { id, key }, registrationPending: false, pendingDeviceKey: undefined })
    return operation.view('ready')
  } catch (failure) {
    if (!isDefiniteRefusal(failure)) return operation.failed(failure, 'blocked')
    await operation.save({ registrationPending: false })
    const [code, error] =
      recordOf(failure).statusCode === 404
        ? ['endpoint_unavailable', 'The cloud task endpoint is not available yet. No device was registered.']
        : [
            'registration_refused',
            'Device registration was refused. Check your authorization before trying again.',
          ]
    return operation.refuse('unavailable', error, code)
  }
}

/** The view of a record without a device. */
export function unregistered({ record, view, refuse }: Operation): LocalFleetTaskView {
  if (!record.registrationPending) return view('registration_required')
  return record.pendingDeviceKey
    ? refuse(
        'registration_required',
        'Device registration was interrupted. Reconnect this Mac to reconcile the same registration.',
      )
    : refuse('blocked', 'Legacy device registration was interrupted. Resolve it before registering again.')
}
