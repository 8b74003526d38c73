/** Shown below the header if there is no desk. */
import type { ReactNode } from 'react'
import type { CrmFailure } from '../../../types'
import { Button, type ButtonProps } from '../../ui'
import { CardFrame } from '../../ui/cards/CardFrame'
import { plainErrorText } from '../../ui/plainErrorText'

const SEVEN = [0, 1, 2, 3, 4, 5, 6]

export const CrmStateScreen = ({
  title,
  action,
  children,
}: {
  title: string
  action?: ButtonProps
  children: ReactNode
}) => (
  <div className="integrations-crm-centre">
    <CardFrame width="narrow" aria-live="polite">
      <h2 className="ui-kit-title">{title}</h2>
      <p>{children}</p>
      {action && (
        <footer className="ui-kit-footer">
          <Button look="primary" {...action} />
        </footer>
      )}
    </CardFrame>
  </div>
)

export interface CrmFailureScreenProps {
  failure: CrmFailure
  onSignIn: () => void
  onRetry: () => void
}

export function CrmFailureScreen({ failure: { status, error }, onSignIn, onRetry }: CrmFailureScreenProps) {
  if (status === 401)
    return (
      <CrmStateScreen title="Know whom to write to today" action={{ children: 'Sign in', onClick: onSignIn }}>
        {error}
      </CrmStateScreen>
    )
  return (
    <CrmStateScreen
      title={status ? 'This list could not be opened' : 'No connection'}
      action={{ children: 'Try again', onClick: onRetry }}
    >
      {status
        ? plainErrorText(error, 'Nuvro could not answer just now.')
        : 'Could not reach Nuvro. Check your connection.'}
    </CrmStateScreen>
  )
}

export const CrmDeskLoading = () => (
  <div className="integrations-crm-loading" role="status" aria-label="Loading your CRM...">
    <div>
      <i />
    </div>
    {SEVEN.map(row => (
      <div key={row}>
        {SEVEN.map(cell => (
          <i key={cell} />
        ))}
      </div>
    ))}
  </div>
)
