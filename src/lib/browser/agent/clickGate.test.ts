import { expect, test } from 'vitest'
import { agentClickBlock, type ElementDescription } from './clickGate'

const order = { inForm: true, formText: '/next Continue Place order' }
const field = { tag: 'input', isField: true, label: 'buy milk' }
const link = { tag: 'a', href: 'https://shop.example/' }

test.each<[ElementDescription, string, enter?: true]>([
  [{ label: 'Place order' }, 'a Place order button.'],
  [{ label: '$4.99' }, 'a Payment button.'],
  [{ ...link, label: 'Buy now' }, 'a Buy link.'],
  [{ label: 'Continue', extra: 'placeYourOrder1' }, 'a Place your order button.'],
  [{ label: 'Continue', extra: 'cancelOrder' }, 'a Cancel button.'],
  [{ label: 'Continue', isSubmit: true, ...order }, 'a Place order button.'],
  [{ label: 'Continue', isSubmit: true, pageUrl: 'https://shop.example/gp/buy/step' }, 'a Checkout button.'],
  [{ type: 'checkbox', label: 'Subscribe to the newsletter' }, 'a Subscribe checkbox.'],
  [{ role: 'switch', label: 'EUR 10' }, 'a Payment switch.'],
  [{ ...field, ...order }, 'a Place order button.', true],
  [{ tag: 'input', type: 'checkbox', label: 'Gift', ...order }, 'a Place order button.', true],
  [{ tag: 'a', href: 'mailto:ada@shop.example' }, 'could start another app.'],
  [{ tag: 'iframe' }, 'embedded frame that Nuvro cannot check.'],
])('%j is refused as %s', (target, reason, enter) => {
  expect(agentClickBlock(target, enter)).toContain(`${reason} Ask the person first.`)
})

test.each<[ElementDescription, enter?: true]>([
  [{ ...link, label: '$4.99' }],
  [{ ...link, label: 'Recent orders and posts' }],
  [{ label: 'Sign in', isSubmit: true, formText: '/session Sign in' }],
  [{ label: 'Continue', isSubmit: true, ...order, searchForm: true }],
  [{ ...field, ...order }],
  [{ tag: 'input', type: 'checkbox', label: 'Gift', ...order }],
  [field, true],
  [{ ...field, inForm: true, searchForm: true, pageUrl: 'https://shop.example/checkout' }, true],
  [{ missing: true }],
])('%j goes ahead', (target, enter) => {
  expect(agentClickBlock(target, enter)).toBe('')
})
