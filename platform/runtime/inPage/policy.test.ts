import { expect, it } from 'vitest'
import { withShell } from '#runtime/inPage/policy'

it.each([
  ["default-src 'self'", "default-src 'self'; connect-src 'self' https://shell.invalid"],
  ["connect-src 'none'; img-src *", 'connect-src  https://shell.invalid; img-src *'],
  ["script-src 'self'", "script-src 'self'"],
  [
    'default-src a.example, connect-src b.example',
    'default-src a.example; connect-src a.example https://shell.invalid, connect-src b.example https://shell.invalid',
  ],
])('lets the shell be called under the policy "%s"', (policy, opened) => {
  expect(withShell(policy)).toBe(opened)
})
