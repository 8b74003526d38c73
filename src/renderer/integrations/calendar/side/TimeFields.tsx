import { TextField } from '../../../ui'
import { type LocalTimes, timesProblem, withTime } from '../model/eventForm'

export const TimeFields = ({
  times,
  onChange,
}: {
  times: LocalTimes
  onChange: (times: LocalTimes) => void
}) => (
  <>
    <TextField
      label="Start"
      type="datetime-local"
      value={times.start}
      onChange={({ target }) => onChange(withTime(times, 'start', target.value))}
    />
    <TextField
      label="End"
      type="datetime-local"
      value={times.end}
      error={timesProblem(times) || undefined}
      onChange={({ target }) => onChange(withTime(times, 'end', target.value))}
    />
  </>
)
