import { portal } from '../../http/routes'
import { loginRoutes } from './login'

/** Accounts, sign-in and spaces. */
export const base = portal('/sorrel-ec-base', loginRoutes)
