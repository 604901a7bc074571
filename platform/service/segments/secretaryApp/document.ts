import { clientPage } from '../../http/clientPage'
import code from './page.js?raw'
import style from './page.css?raw'

export const secretaryDocument = () => clientPage({ title: '智能体', style, code })
