import { AlarmClock, Hourglass, Pause, Play, RotateCcw, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { isActive, MAX_BREAK_MINUTES, MAX_FOCUS_MINUTES, phaseMs } from '../../../lib/apps/clock/clockState'
import type { ClockAlarm, ClockPomodoro, ClockState, ClockTimer } from '../../../types'
import { Button, EmptyState, IconButton, TextField } from '../../ui'
import { ClockForm } from './ClockForm'
import { Countdown } from './Countdown'
import type { RunClock } from './clockScreen'
import { alarmDate, alarmTime, countdownText, STATUS_WORDS, sameAlarm } from './clockTexts'

export interface TabProps {
  clock: ClockState
  isBusy: boolean
  run: RunClock
  /** The result of the last action. */
  outcome: ReactNode
}

export const Alarms = ({ clock: { alarms }, isBusy, run, outcome }: TabProps) => (
  <>
    <ClockForm
      action="Set alarm"
      isBusy={isBusy}
      onSubmit={({ time = '', date, label }) =>
        run(
          { op: 'set-alarm', time, date: date || undefined, label },
          ({ alarms: [alarm] }) => `Alarm set for ${alarmDate(alarm!)} at ${alarmTime(alarm!)}.`,
        )
      }
    >
      <TextField label="Time" name="time" placeholder="7:30 AM" />
      <TextField label="Date (optional)" name="date" type="date" className="apps-clock-wide" />
      <TextField label="Name" name="label" placeholder="Alarm" className="apps-clock-wide" />
    </ClockForm>
    {outcome}
    {alarms.length === 0 ? (
      <EmptyState icon={<AlarmClock />} title="No alarms">
        An alarm rings while Nuvro is running and the computer is awake, also with Clock closed.
      </EmptyState>
    ) : (
      <ul className="apps-clock-alarms" aria-label="Alarms">
        {alarms.map(alarm => (
          <AlarmRow key={alarm.id} alarm={alarm} run={run} />
        ))}
      </ul>
    )}
  </>
)

export const Timers = ({ clock: { timers }, isBusy, run, outcome }: TabProps) => (
  <>
    <ClockForm
      action="Start timer"
      isBusy={isBusy}
      onSubmit={({ minutes, seconds, label }) =>
        run({ op: 'start-timer', seconds: Number(minutes) * 60 + Number(seconds), label })
      }
    >
      <TextField label="Minutes" name="minutes" type="number" min={0} defaultValue={5} />
      <TextField label="Seconds" name="seconds" type="number" min={0} defaultValue={0} />
      <TextField label="Name" name="label" placeholder="Timer" className="apps-clock-wide" />
    </ClockForm>
    {outcome}
    {timers.length === 0 ? (
      <EmptyState icon={<Hourglass />} title="No timers">
        Start as many as you need. They go on when you leave Clock.
      </EmptyState>
    ) : (
      <ul className="apps-clock-timers" aria-label="Timers">
        {timers.map(timer => (
          <TimerCard key={timer.id} timer={timer} run={run} />
        ))}
      </ul>
    )}
  </>
)

export const Pomodoro = ({ clock: { pomodoro }, isBusy, run, outcome }: TabProps) =>
  pomodoro ? (
    <>
      <Phase pomodoro={pomodoro} run={run} />
      {outcome}
    </>
  ) : (
    <>
      <ClockForm
        action="Start Pomodoro"
        isBusy={isBusy}
        onSubmit={({ focus, rest }) =>
          run({ op: 'start-pomodoro', focusMinutes: Number(focus), breakMinutes: Number(rest) })
        }
      >
        <TextField
          label="Focus minutes"
          name="focus"
          type="number"
          min={1}
          max={MAX_FOCUS_MINUTES}
          defaultValue={25}
        />
        <TextField
          label="Break minutes"
          name="rest"
          type="number"
          min={1}
          max={MAX_BREAK_MINUTES}
          defaultValue={5}
        />
      </ClockForm>
      {outcome}
      <EmptyState icon={<RotateCcw />} title="Focus, rest, repeat">
        Each phase tells you when it is over. The next one waits until you start it.
      </EmptyState>
    </>
  )

const AlarmRow = ({ alarm, run }: { alarm: ClockAlarm; run: RunClock }) => (
  <li data-clock-alarm={alarm.id} data-ended={!isActive(alarm) || undefined}>
    <time>{alarmTime(alarm)}</time>
    <div>
      <strong>{alarm.label}</strong>
      <p>
        {alarmDate(alarm)}
        {alarm.timeZone !== Intl.DateTimeFormat().resolvedOptions().timeZone && ` · ${alarm.timeZone}`}
      </p>
    </div>
    <Status status={alarm.status} />
    <IconButton
      label={`Remove ${alarm.label}`}
      icon={<X />}
      onClick={() =>
        run({ op: 'remove-alarm', id: alarm.id }, () => `Removed ${alarm.label}.`, sameAlarm(alarm))
      }
    />
  </li>
)

function TimerCard({ timer, run }: { timer: ClockTimer; run: RunClock }) {
  const { id, label, status, durationMs } = timer
  const isPaused = status === 'paused'
  return (
    <li data-clock-timer={id}>
      <Countdown run={timer} fullMs={durationMs}>
        <small>of {countdownText(durationMs)}</small>
      </Countdown>
      <strong title={label}>{label}</strong>
      <footer>
        <Status status={status} />
        {isActive(timer) && (
          <IconButton
            label={`${isPaused ? 'Resume' : 'Pause'} ${label}`}
            icon={isPaused ? <Play /> : <Pause />}
            onClick={() => run({ op: 'control-timer', id, action: isPaused ? 'resume' : 'pause' })}
          />
        )}
        <IconButton
          label={`Remove ${label}`}
          icon={<X />}
          onClick={() => run({ op: 'control-timer', id, action: 'remove' })}
        />
      </footer>
    </li>
  )
}

function Phase({ pomodoro, run }: { pomodoro: ClockPomodoro; run: RunClock }) {
  const { status, phase, round, focusMinutes, breakMinutes } = pomodoro
  const action = status === 'running' ? 'pause' : status === 'paused' ? 'resume' : 'next'
  const labels = {
    pause: 'Pause',
    resume: 'Resume',
    next: phase === 'focus' ? 'Start break' : 'Start next round',
  }
  return (
    <div className="apps-clock-pomodoro" data-clock-pomodoro={phase}>
      <Countdown run={pomodoro} fullMs={phaseMs(pomodoro)}>
        <small>
          {phase === 'focus' ? 'Focus' : 'Break'} · Round {round}
        </small>
      </Countdown>
      <Status status={status} />
      <footer>
        <Button
          look="primary"
          size="large"
          icon={action === 'pause' ? <Pause /> : <Play />}
          onClick={() => run({ op: 'control-pomodoro', action })}
        >
          {labels[action]}
        </Button>
        <Button
          size="large"
          icon={<RotateCcw />}
          onClick={() => run({ op: 'control-pomodoro', action: 'remove' })}
        >
          Reset
        </Button>
      </footer>
      <p>
        {focusMinutes} min of focus, then {breakMinutes} min of rest
      </p>
    </div>
  )
}

const Status = ({ status }: { status: keyof typeof STATUS_WORDS }) => (
  <span className="apps-clock-status" data-status={status}>
    {STATUS_WORDS[status]}
  </span>
)
