/*
 * Wraps the picker's script and style into one client page.
 */
import { clientPage } from '../../http/clientPage'
import code from './page.js?raw'
import style from './page.css?raw'

export const pickerDocument = () => clientPage({ title: '选择成员', style, code })
