import { type Segment } from '../http/routes'
import { base } from './base/index'

/** Every segment of the service; a new one is a file of its own and a line here. */
export const segments: Segment[] = [base]
