/** Patterns that a password must match, as the administrator's page writes them. */
export const passwordRules = { length: '/^.{8,50}$/', letter: '/[A-Za-z]/', digit: '/[0-9]/' }

export const isGoodPassword = (password: string) =>
  Object.values(passwordRules).every(rule => new RegExp(rule.slice(1, -1)).test(password))
