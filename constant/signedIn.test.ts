import { expect, test } from 'vitest'
import { defaultSettings } from './deploymentSettings'
import type { ServicePlaces } from './serviceOrigins'
import { behindForeignSignIn, isSignedIn } from './signedIn'

const service = 'http://im.firm.test'
const places: ServicePlaces = {
  settings: { ...defaultSettings(), servicePaths: { switchLanguage: '/chosen/language', staticMap: '' } },
  stage: 'private',
  ownServer: service,
  appDomains: { vltSsoHost: 'https://sso.firm.test' },
  apiDomains: {
    domain: { domainCode: { 'sorrel-ec-resource': 'default-code' }, domainUrl: 'https://once.firm.test' },
    multidata: {
      multidataCode: { 'sorrel-ec-link': 'links-v2', 'sorrel-ec-file': 'default-code' },
      multidataUrl: { home: 'https://north.firm.test/dc' },
    },
  },
}

function signedInAt(path: string) {
  const { href } = new URL(path.startsWith('/') ? service + path : path)
  return ['GET', 'POST'].map(method => isSignedIn(places, href, method))
}

test.each([
  '/',
  '/hr/1?x=/sorrel-ec-link/group/pc/exit',
  '/hr/log-in.do;jsessionid=A1',
  '/%E5%90%88%E5%90%8C/100%25',
  '/%BA%CF%CD%AC',
  '/sysadministration/1',
  // a company’s sign-on, wherever it sends the visitor on
  '/cas/login?service=http%3A%2F%2Foa.other.test%2F&state=%2Fa',
  'https://sso.firm.test/cas/login?service=http%3A%2F%2Fim.firm.test%2Fhr%2F1',
  '/sorrel-ec-base/login/pc/forward?service=http%3A%2F%2Foa.other.test%2F',
])('whoever is led to %s is signed in there', path => {
  expect(signedInAt(path)).toEqual([true, true])
})

test.each([
  '/sorrel-ec-link/zul-wh/groupapp/index.html#/a',
  '/sorrel-ec-base/zul-wh/zeq-bridge/select-member.html',
  '/sorrel-hr/index.html',
  '/sysadmin/rest/resource/drumlet/zeq/download?attachId=1',
])('at %s he only reads', path => {
  expect(signedInAt(path)).toEqual([true, false])
})

const deed = '/sorrel-ec-link/group/pc/exit'
const asValue = encodeURIComponent
test.each([
  `${deed}?gid=1`,
  `/${deed}`,
  `/.${deed}/`,
  '/Sorrel-EC-link/group/pc/exit',
  '/%73orrel-ec-link/group/pc/exit',
  '/%2573orrel-ec-link/group/pc/exit',
  '/%25252573orrel-ec-link/group/pc/exit',
  '/%u0073orrel-ec-link/group/pc/exit',
  '/%2FSORREL%2Dec-link/group/pc/exit',
  '/sorrel-ec-link%2Fgroup%2Fpc%2Fexit',
  '/sorrel-ec-link;.html',
  `${deed}.html`,
  `${deed}/.html`,
  '/links-v2/group/pc/exit.html',
  '/sorrel-ec-link/group/pc/exit;/a.html',
  `/hr/..${deed}`,
  '/hr/..%2fsorrel-ec-link/group/pc/exit',
  '/hr/%2e%2e%5csorrel-ec-link/group/pc/exit',
  '/hr/..;/sorrel-ec-link/group/pc/exit',
  '/hr;/sorrel-ec-link/group/pc/exit',
  '/hr%00/sorrel-ec-link/group/pc/exit',
  '/login/pc/forward/..;/..;/..;/sorrel-ec-link/group/pc/exit',
  '/sysadmin/rest/user/x',
  '/rzk-node/uniform/x',
  '/chosen/language?to=en',
  // at a data centre, under another name and under none
  '/links-v2/group/pc/exit',
  'https://north.firm.test/dc/group/pc/exit',
  'https://once.firm.test/rest/a',
  // a log-in that goes on there
  `/cas/login?service=${asValue(service + deed)}`,
  `/CAS/login/?service=${asValue(deed)}`,
  `/cas/oauth2.0/authorize?redirect_uri=${asValue(asValue(service + deed))}`,
  `https://sso.firm.test/cas/login?service=${asValue(`${service}/login?service=${asValue(service + deed)}`)}`,
  `/sorrel-ec-base/login/pc/forward?service=${asValue(service + deed)}`,
  `/login/pc/forward#/?service=${asValue(deed.replace('/', '\\'))}`,
])('nobody does anything as the user by leading him to %s', path => {
  expect(signedInAt(path)).toEqual([false, false])
})

test.each([
  [`/sorrel-ec-base/login/pc/forward?vltTempToken=theirs&service=${asValue('/hr/1')}`, `${service}/hr/1`],
  [`/x//Login/pc/%66orward/?VLTTEMPTOKEN=theirs&service=${asValue(`${service}/hr/1`)}`, `${service}/hr/1`],
  ['https://sso.firm.test/cas/login?token=&token=theirs&service=x:y', 'https://sso.firm.test/'],
  [`/cas/login?service=${asValue(`/login/pc/forward?vltTempToken=theirs&service=/hr/1`)}`, `${service}/hr/1`],
  // with the client's own, or with none
  [`/login/pc/forward?vltTempToken=ours&service=${asValue('/hr/1')}`, undefined],
  [`/cas/login?service=${asValue('/hr/1')}`, undefined],
  ['/hr/1?token=theirs', undefined],
])('%s signs nobody in as somebody else, and leads on to %s', (path, further) => {
  const known = { ...places, signInTokens: new Set(['ours']) }
  expect(behindForeignSignIn(known, new URL(path, service).href)).toBe(further)
})
