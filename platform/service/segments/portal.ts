import { type Routes, portal } from '../http/routes'

const entry = (serviceCode: string, name: string, order: number) => ({
  serviceCode,
  name,
  order,
  type: 'service',
  icon: '',
  selectedIcon: '',
})

const routes: Routes = {
  'GET /navbar/pc/api/v3/pc/menubar/menuitems': () => ({
    tenant: [
      entry('-2', '消息', 1),
      entry('XTTONGXUNLU0000000', '通讯录', 2),
      entry('XTRICHENG000000000', '日程', 3),
      entry('xt_xwk_pc', '文库', 4),
      entry('-1', '应用', 5),
    ],
    personal: [],
    sys: [entry('-4', '收藏', 1), entry('-6', '传输列表', 2), entry('-10', '云同步', 3)],
  }),
  'GET /banner/pc/api/v3/getPcLoginBanners': () => ({ isPcLoginAdCustom: 0, isPcLogoCustom: 0 }),
}

/** Navigation and applications. */
export const vortlPortal = portal('/ombra-vortl-portal', routes)
