import { useState } from 'react'
import { Button } from '../Button'
import { TextField } from '../TextField'
import { CardFrame, type FrameProps } from './CardFrame'
import './propertyInspector.css'

export interface PropertyInspectorProps extends FrameProps {
  title: string
  layouts: string[]
  fields: { id: string; label: string; value: string | number }[]
  onChange?: (change: { layout: string } | { field: string; value: string }) => void
}

export function PropertyInspector({ title, layouts, fields, onChange, ...frame }: PropertyInspectorProps) {
  const [layout, setLayout] = useState(layouts[0])
  const [isEdited, setIsEdited] = useState(false)
  const report: typeof onChange = change => {
    setIsEdited(true)
    onChange?.(change)
  }
  return (
    <CardFrame {...frame}>
      <header className="ui-kit-row">
        <h3 className="ui-kit-title ui-kit-grow">{title}</h3>
        <span className="ui-kit-quiet">{isEdited ? 'Edited' : 'Adjust'}</span>
      </header>
      <div className="ui-kit-layouts">
        {layouts.map(name => (
          <Button
            key={name}
            look="quiet"
            size="small"
            aria-pressed={name === layout}
            onClick={() => {
              setLayout(name)
              report({ layout: name })
            }}
          >
            {name}
          </Button>
        ))}
      </div>
      <div className="ui-kit-properties">
        {fields.map(({ id, label, value }) => (
          <TextField
            key={id}
            label={label}
            defaultValue={value}
            inputMode="decimal"
            onChange={({ target }) => report({ field: id, value: target.value })}
          />
        ))}
      </div>
    </CardFrame>
  )
}
