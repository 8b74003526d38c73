export interface SliderProps {
  label: string
  value: number
  disabled?: boolean
  onChange: (value: number) => void
}

/** From 0 to 100, with its value beside it. */
export const Slider = ({ label, value, disabled, onChange }: SliderProps) => (
  <span className="apps-studio-slider">
    <input
      type="range"
      aria-label={label}
      value={value}
      disabled={disabled}
      onChange={event => onChange(event.target.valueAsNumber)}
    />
    <span aria-hidden="true">{value}</span>
  </span>
)
