import { ChevronDown } from 'lucide-react'
import { type ChangeEvent, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { systemTimeZone } from '../../../../lib/integrations/calendar/desktopCalendarShape'
import { useWorkbench } from '../../../frame'
import { Button, Menu, MenuChoice, MenuChoices, TextField } from '../../../ui'
import type { Calendar } from '../model/calendar'
import { chosenTarget, targetsOf, timesProblem } from '../model/eventForm'
import { SideSheet } from './SideSheet'
import { TimeFields } from './TimeFields'

export function NewEventForm({ calendar }: { calendar: Calendar }) {
  const { dialogs } = useWorkbench()
  const { form, snapshot, working } = useStore(calendar.state)
  const title = useRef<HTMLInputElement>(null)
  useEffect(() => title.current?.focus(), [])
  const targets = targetsOf(snapshot)
  const target = chosenTarget(targets, form)
  const field = (name: 'summary' | 'location' | 'description') => ({
    value: form[name],
    onChange: (event: ChangeEvent<HTMLInputElement>) => calendar.editForm({ [name]: event.target.value }),
  })

  return (
    <SideSheet title="New event" onClose={calendar.closeSide}>
      <form
        onSubmit={event => {
          event.preventDefault()
          void calendar.createEventFromForm()
        }}
      >
        <TextField label="Title" ref={title} maxLength={180} {...field('summary')} />
        <TimeFields times={form} onChange={calendar.editForm} />
        <TextField label="Location" maxLength={220} {...field('location')} />
        <TextField label="Notes" maxLength={1000} {...field('description')} />
        {target && targets.length > 1 && (
          <Menu
            trigger={
              <Button className="integrations-calendar-target" icon={<ChevronDown />}>
                {target.name}
              </Button>
            }
          >
            <MenuChoices value={target.key} onChange={key => calendar.editForm({ target: key })}>
              {targets.map(({ key, name }) => (
                <MenuChoice key={key} value={key}>
                  {name}
                </MenuChoice>
              ))}
            </MenuChoices>
          </Menu>
        )}
        {target ? (
          <small>
            Goes to {target.name}, in {systemTimeZone()} time.
          </small>
        ) : (
          <>
            <small>Connect a calendar to create events here.</small>
            <Button onClick={() => dialogs.openSettings('integrations')}>Connect a calendar</Button>
          </>
        )}
        <footer>
          <Button look="quiet" onClick={calendar.askChatToBookEvent}>
            Book through chat
          </Button>
          <Button
            type="submit"
            look="primary"
            busy={working.includes('create')}
            busyLabel="Creating…"
            disabled={!target || !form.summary.trim() || timesProblem(form) !== ''}
          >
            Create
          </Button>
        </footer>
      </form>
    </SideSheet>
  )
}
