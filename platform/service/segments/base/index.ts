import { portal } from '../../http/routes'
import { accountRoutes } from './account'
import { codeRoutes } from './codes'
import { configRoutes } from './config'
import { loginRoutes } from './login'
import { visitRoutes } from '../visits'
import { memberPickerRoutes } from '../memberPicker/routes'
import { qrRoutes } from './qrLogin'
import { securityRoutes } from './security'
import { secondFactorRoutes } from './secondFactor'
import { spaceRoutes } from './spaces'
import { statusRoutes } from './status'

/** Accounts, sign-in and spaces. */
export const base = portal(
  '/sorrel-ec-base',
  loginRoutes,
  codeRoutes,
  qrRoutes,
  secondFactorRoutes,
  spaceRoutes,
  accountRoutes,
  configRoutes,
  securityRoutes,
  statusRoutes,
  memberPickerRoutes,
  visitRoutes,
)
