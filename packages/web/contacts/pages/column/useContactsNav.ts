import { computed, ref, shallowRef, watchEffect } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { serviceApi } from '#http'
import type { Department, OwnSpace } from '#http/contactRecords'
import type { Id } from '#http/requestParts'
import { type IconName, useUserStore } from '#web/base'
import { useFriendRequests } from '#web/shared/friendRequests'
import { organisationRoute } from '../organisation/organisationRoute'
import { useAnswer } from '#web/shared/useAnswer'
import { shownPlace } from '../place'
import { friendRequests, navListOf, otherCompanies, ownCompany } from './entries'

type OwnDepartment = Pick<Department, 'deptId' | 'name' | 'isMain'>

export interface NavRow {
  key: string
  label: string
  /** Rows without one stand below the company. */
  icon?: IconName
  /** What the user is in that department. */
  tag?: '主职部门' | '兼职部门'
  count?: number
  badge?: number
  isActive: boolean
  /** It keeps its mark while another page is shown. */
  isElsewhere?: boolean
  open: () => void
}

/** In ms. So long the rows wait for one another: what is there already would move away from the pointer. */
const patience = 1000

const unknownPlace = () => ({
  /** There is nothing left to wait for. */
  isShown: ref(false),
  isOutMember: ref(false),
  spaceList: shallowRef<OwnSpace[]>([]),
  isOutManager: ref(false),
  mainDept: shallowRef<OwnDepartment>(),
  subDepts: shallowRef<OwnDepartment[]>([]),
})

/** From one visit to the next, so that no row moves under the pointer. */
let known = { owner: '', place: unknownPlace() }

/** What the service says of the user's place in the company. */
function useOwnPlace() {
  const { userInfo } = useUserStore()
  const { pile, contacts } = serviceApi
  const owner = `${userInfo.member_id} ${userInfo.tenant_id}`
  if (known.owner !== owner) known = { owner, place: unknownPlace() }
  const { place } = known
  const { isShown, isOutMember, spaceList, isOutManager, mainDept, subDepts } = place

  const answers = [
    useAnswer({
      ask: () => pile.getMyInfo({ tenantId: userInfo.tenant_id }),
      take: info => void (isOutMember.value = Boolean(Number(info?.outerUserFlag ?? 0))),
      isQuiet: true,
    }),
    useAnswer({ ask: contacts.getConfig, take: spaces => void (spaceList.value = spaces ?? []) }),
    useAnswer({
      ask: contacts.getIsOutManager,
      take: reply => void (isOutManager.value = String(reply?.isManager) === '1'),
      isQuiet: true,
    }),
    useAnswer({
      ask: contacts.getMyDept,
      take(reply) {
        const departments = reply?.content ?? []
        mainDept.value = departments.findLast(({ isMain }) => isMain)
        subDepts.value = departments.filter(({ isMain }) => !isMain)
      },
      isQuiet: true,
    }),
  ]
  for (const { load } of answers) load()
  const show = () => void (isShown.value = true)
  watchEffect(() => answers.some(({ isLoading }) => isLoading.value) || show())
  setTimeout(show, patience)
  return place
}

/** The rows of the column. The company's keep their own mark, whatever page is open. */
export function useContactsNav(active: string) {
  const user = useUserStore()
  const [route, router] = [useRoute(), useRouter()]
  const { isShown, isOutMember, spaceList, isOutManager, mainDept, subDepts } = useOwnPlace()
  const friendRecvNum = useFriendRequests()
  const myActiveKey = ref(active)
  watchEffect(() => void (shownPlace.activeKey = myActiveKey.value))

  const isAt = (path: string) => route.path === path || route.path.startsWith(`${path}/`)

  function openOwn(key: string, deptId?: Id) {
    myActiveKey.value = key
    const { qz_id: qzId = '', tenant_id: tenantId = '', qz_name: qzName = '' } = user.userInfo
    const target = organisationRoute({ qzId, tenantId, qzName, ...(deptId && { deptId }) })
    // also from deeper inside the same department
    void router.replace({ ...target, force: true })
  }

  function toPage(path: string, leavesCompany = false) {
    if (leavesCompany) myActiveKey.value = ''
    void router.replace({ path, query: {} })
  }

  const pageRow = (label: string, path: string, leavesCompany = false) => ({
    key: path,
    label,
    isActive: isAt(path),
    open: () => toPage(path, leavesCompany),
  })

  const ownRow = (key: string, label: string, deptId?: Id) => ({
    key,
    label,
    isActive: myActiveKey.value === key,
    isElsewhere: !isAt('/main/contacts/org'),
    open: () => openOwn(key, deptId),
  })

  const company = computed((): NavRow[] => {
    const { icon } = ownCompany
    if (isOutMember.value) return [{ ...pageRow('企业联系人', '/main/contacts/outerEnterprise'), icon }]
    const main = mainDept.value
    return [
      { ...ownRow('myTenant', user.userInfo.qz_name ?? ''), icon },
      ...(main ? [{ ...ownRow('myMainDept', main.name, main.deptId), tag: '主职部门' as const }] : []),
      ...subDepts.value.map(({ deptId, name }) => ({
        ...ownRow(`mySubDept_${deptId}`, name, deptId),
        tag: '兼职部门' as const,
      })),
      ...(isOutManager.value ? [pageRow('外部联系人', '/main/contacts/outer', true)] : []),
    ]
  })

  const others = computed((): NavRow[] => {
    const { label, icon, route: path } = otherCompanies
    if (spaceList.value.length < 2) return []
    const isActive = isAt(path) || route.query.from === 'otherTenant'
    return [{ ...pageRow(label, path, true), icon, isActive, count: spaceList.value.length - 1 }]
  })

  const people = computed((): NavRow[] =>
    navListOf(isOutMember.value)
      .filter(entry => ![ownCompany, otherCompanies].includes(entry))
      .map(({ label, icon, route: path }) => ({
        ...pageRow(label, path),
        icon,
        badge: path === friendRequests.route ? friendRecvNum.value : 0,
      })),
  )

  return { isShown, company, others, people }
}
