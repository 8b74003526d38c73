/** A form whose fields show nothing but React's state, which stands in the `output`. */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'

function Form() {
  const [state, setState] = useState({
    name: '',
    note: 'old',
    size: 'S',
    amount: '1',
    gift: false,
    speed: 'slow',
    dark: false,
    wrap: 'none',
    loudness: 5,
  })
  const change = (changed: Partial<typeof state>) => setState({ ...state, ...changed })
  const bound = (key: 'name' | 'note' | 'size' | 'amount') => ({
    'aria-label': key,
    value: state[key],
    onChange: ({ target }: { target: { value: string } }) => change({ [key]: target.value }),
  })
  return (
    <form>
      <input {...bound('name')} />
      <textarea {...bound('note')} />
      <input {...bound('amount')} type="number" />
      <select {...bound('size')}>
        {['S', 'M', 'L'].map(size => (
          <option key={size}>{size}</option>
        ))}
      </select>
      <input
        aria-label="gift"
        type="checkbox"
        checked={state.gift}
        onChange={({ target }) => change({ gift: target.checked })}
      />
      {['slow', 'fast'].map(speed => (
        <input
          key={speed}
          aria-label={speed}
          type="radio"
          name="speed"
          checked={state.speed === speed}
          onChange={() => change({ speed })}
        />
      ))}
      <button
        type="button"
        role="switch"
        aria-checked={state.dark}
        onClick={() => change({ dark: !state.dark })}
      >
        dark
      </button>
      {/* biome-ignore lint/a11y/useSemanticElements: as component libraries draw theirs */}
      <button
        type="button"
        role="radio"
        aria-checked={state.wrap === 'paper'}
        onClick={() => change({ wrap: 'paper' })}
      >
        paper
      </button>
      <div
        role="slider"
        aria-label="loudness"
        aria-valuenow={state.loudness}
        tabIndex={0}
        onKeyDown={event => {
          event.preventDefault()
          change({ loudness: state.loudness + (event.key === 'ArrowUp' ? 1 : -1) })
        }}
      >
        {state.loudness}
      </div>
      <output>{JSON.stringify(state)}</output>
    </form>
  )
}

flushSync(() => createRoot(document.body.appendChild(document.createElement('div'))).render(<Form />))
