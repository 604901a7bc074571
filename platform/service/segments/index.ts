import { type Segment } from '../http/routes'
import { base } from './base/index'
import { imResources, imUsers } from './im/index'
import { phone } from './phone'
import { vortlPortal } from './portal'

/** Every segment of the service; a new one is a file of its own and a line here. */
export const segments: Segment[] = [base, vortlPortal, imUsers, imResources, phone]
