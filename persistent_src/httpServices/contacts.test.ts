import { describe } from 'vitest'
import { contacts } from './contacts'
import { describeRequests } from './testing/registryTable'

const page = { pageNum: 2, pageSize: 30 }
const member = { tenantId: 'other', vltUserId: 'u7', memberId: '' }
const other = { tenant: 'other' }
const organisation = '/sorrel-ec-contacts/contacts'

describe('contacts', () =>
  describeRequests(contacts, {
    hasCommonTenant: [
      [{ memberId1: '1', memberId2: '2', tenantId: 'other' }],
      'GET /sorrel-ec-base/tenant/pc/qz/info/hasSameTenant?memberId1=1&memberId2=2&tenantId=other',
    ],
    allConf: [[], `signed GET ${organisation}/contactRule/web/rule/topLeader/allConf`],
    getTenantList: [[member], `signed GET ${organisation}/user/pc/getTenantList?zeqAttr=1&vltUserId=u7`],
    getUserInfo: [
      [member],
      `signed GET ${organisation}/user/pc/info?tenantId=other&zeqAttr=1&vltUserId=u7`,
      other,
    ],
    viewFullMobile: [
      [member],
      `signed GET ${organisation}/user/pc/viewFullMobile?vltUserId=u7&memberId=`,
      other,
    ],
    viewFullMobilePermission: [
      [member],
      `signed GET ${organisation}/user/pc/viewFullMobilePermission?vltUserId=u7&memberId=`,
      other,
    ],
    getUserPower: [[{ tenantId: 'other' }], `signed GET ${organisation}/power/pc/details`, other],
    getScheduleBusyViewUrl: [[], `signed GET ${organisation}/user/pc/lowFrequencyInfo`],
    getRecentUser: [[], `signed GET ${organisation}/user/pc/getRecentUser?zeqAttr=1`],
    queryByMobileOrEmail: [
      [{ mobiles: '13800000000', email: '' }],
      `signed POST ${organisation}/pc/friend/queryByMobileOrEmail`,
      { body: { mobiles: '13800000000', email: '' } },
    ],
    isInSameSpace: [
      [{ memberIdList: ['1', '2'] }],
      'signed POST /sorrel-ec-link/group/pc/isInSameSpace',
      { body: { memberIdList: ['1', '2'] } },
    ],

    interestOrCancel: [
      [{ memberId: '7' }],
      'signed POST /sorrel-ec-link/especialFollow/pc/interestOrCancel?memberId=7',
      { body: { memberId: '7' } },
    ],
    getSpecialFollowList: [
      [page],
      'signed GET /sorrel-ec-link/especialFollow/pc/list?hash=&pageNum=2&pageSize=30',
    ],
    batchAddSpecialFocus: [
      [{ memberIds: '1,2' }],
      'signed POST /sorrel-ec-link/especialFollow/pc/batchAdd',
      { body: { esMids: '1,2' } },
    ],

    getConfig: [[], `signed GET ${organisation}/pConfig/pc/config`],
    getGlobalConfig: [[{ tenantId: 'other' }], `GET ${organisation}/web/global/config?v=1`, other],
    getDeptList: [
      [{ tenantId: 'other', parentId: 0, ...page, breadcrumbs: 1 }],
      `signed GET ${organisation}/dept/pc/list?tenantId=other&parentId=0&pageNum=2&pageSize=30&breadcrumbs=1&orgType=0`,
      other,
    ],
    countByDeptIds: [
      [{ tenantId: 'other', deptIds: '5,6' }],
      `signed GET ${organisation}/user/pc/countByDeptIds?tenantId=other&deptIds=5,6`,
      other,
    ],
    getUserList: [
      [{ tenantId: 'other', deptId: '5', ...page }],
      `signed GET ${organisation}/user/pc/list?tenantId=other&deptId=5&pageNum=2&pageSize=30&zeqAttr=1`,
      other,
    ],
    getunAllocationDept: [
      [{ tenantId: 'other', ...page }],
      `signed GET ${organisation}/user/pc/unAllocationDept?tenantId=other&pageNum=2&pageSize=30&zeqAttr=1`,
      other,
    ],
    getListByVltUserId: [
      [{ tenantId: 'other', vltUserId: 'u7', memberId: '7', ...page }],
      `signed GET ${organisation}/user/pc/listByVltUserId?tenantId=other&vltUserId=u7&memberId=7&pageNum=2&pageSize=30&zeqAttr=1`,
      other,
    ],
    getMyDept: [[], `GET ${organisation}/dept/web/getMyDept`],
    searchDeptList: [
      [{ keyword: 'A&B' }],
      `GET ${organisation}/dept/pc/search?keywords=A%26B&pageSize=100&pageNum=1`,
    ],

    getAgents: [[], 'signed GET /sorrel-ec-link/categoryContent/mobile/getDigitalUserList'],
    getSubIpaStaff: [
      [{ tenantId: 'other', digitalCode: 'd', ...page, keyword: 'Li' }],
      `signed POST ${organisation}/pc/ipauser/getSubIpaStaff`,
      { ...other, body: { digitalCode: 'd', ...page, keyWord: 'Li' } },
    ],
    getDeptAgent: [
      [{ tenantId: 'other', deptId: 5, ...page }],
      `signed POST ${organisation}/pc/ipauser/getList`,
      { ...other, body: { deptId: 5, ...page } },
    ],
    getUnAllocationDeptAgent: [
      [{ tenantId: 'other', ...page }],
      `signed POST ${organisation}/pc/ipauser/unAllocationDept`,
      { ...other, body: { deptId: 0, ...page } },
    ],

    getOuterUserType: [
      [{ tenantId: 'other' }],
      `POST ${organisation}/candidate/mobile/outer/usertype`,
      { ...other, body: {} },
    ],
    getOuterUsers: [
      [{ tenantId: 'other', userType: '3' }],
      `GET ${organisation}/candidate/mobile/outer/users?userType=3`,
      other,
    ],
    getIsOutManager: [[], `GET ${organisation}/outUser/web/isOutManager?v=1`],
    getOutUserTypes: [
      [{ pageNum: 1 }],
      `GET ${organisation}/outUser/web/queryUserTypes?pageNum=1`,
      { rejects: 'failure' },
    ],
    getOutUserByType: [
      [{ userType: '3', pageNum: 1 }],
      `GET ${organisation}/outUser/web/queryUsersByType?catId=3&userType=3&pageNum=1`,
      { rejects: 'failure' },
    ],
    getEnterpriseUserList: [
      [{ keyword: '' }],
      `POST ${organisation}/outuser/pc/rule/outerInner/getStaffList`,
      { body: { keyword: '' }, rejects: 'failure' },
    ],
    searchOutUser: [
      [{ keywords: 'Li' }],
      `GET ${organisation}/user/web/searchOuter?keywords=Li`,
      { rejects: 'failure' },
    ],

    getGroupInfoByImGroupId: [
      [{ imGroupIdList: ['g'] }],
      'signed POST /sorrel-ec-link/group/mobile/getGroupInfoByImGroupId',
      { body: { imGroupIdList: ['g'] } },
    ],
    getInfoList: [
      [{ ...page, pubts: 9 }],
      'signed GET /sorrel-ec-base/chosen/groupInfoList?pageNum=2&pageSize=30&pubts=9',
    ],
    getGroupLabels: [[], 'signed GET /sorrel-ec-base/chosen/groupLabels'],
    getList: [
      [{ keywords: '', ...page, groupType: '1' }],
      'signed GET /sorrel-ec-link/group/pc/getList?keywords=&pageNum=2&pageSize=30&groupType=1',
    ],
    getStaffList: [
      [{ groupId: 'b', ...page }],
      `signed GET ${organisation}/group/pc/getStaffList?groupId=b&pageNum=2&pageSize=30`,
    ],
    getGroupInfo: [[{ gid: 5, token: 't' }], 'signed GET /sorrel-ec-link/group/pc/getInfo/5?access_token=t'],
    getGroupFileList: [
      [
        {
          fileExtTypeList: '1,2',
          groupId: '5',
          fileFrom: 2,
          parentId: '0',
          tenantIdOfGroup: 'other',
          page: 1,
          count: 20,
          startTime: '',
          endTime: 9,
          creatorList: '',
        },
      ],
      'signed GET /sorrel-ec-file/rest/v3/pc/group/file/list?fileExtTypeList=1,2&groupId=5&fileFrom=2&parentId=0&tenantIdOfGroup=other&page=1&count=20&endTime=9',
      other,
    ],
    searchGroupFile: [
      [
        {
          keyword: 'plan',
          fileExtTypeList: '1',
          groupId: '5',
          fileFrom: 2,
          dirLocationFlag: 1,
          parentId: '0',
          tenantIdOfGroup: 'other',
          creatorList: '7,8',
        },
      ],
      'signed GET /sorrel-ec-file/rest/v3/pc/search/group?keyword=plan&fileExtTypeList=1&groupId=5&fileFrom=2&dirLocationFlag=1&tenantIdOfGroup=other&creatorList=7,8',
      other,
    ],
    searchGroupFileDetails: [
      [{ fidList: ['a'], tenantIdOfGroup: 'other' }],
      'signed POST /sorrel-ec-file/rest/v3/pc/search/group/next',
      { ...other, body: { fidList: ['a'], tenantIdOfGroup: 'other' } },
    ],
  }))
