/*
 * Starts the service from the command line, prints where it runs and how to sign in, then has it
 * remind until a signal stops it. Options are read first, so that a wrong one ends the process
 * before a folder is made or the service is started.
 */
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { parseArgs } from 'node:util'
import { errorText } from '#constant/errorText'
import { mobileOf, samplePassword } from './company/seed'
import { startService } from './service'

const usage = 'npm run service -- [--port N] [--data FILE] [--samples] [--control]'

function readOptions() {
  try {
    const { values } = parseArgs({
      options: {
        port: { type: 'string', default: '8900' },
        data: { type: 'string' },
        samples: { type: 'boolean', default: false },
        control: { type: 'boolean', default: false },
      },
    })
    const port = Number(values.port)
    // `80a` becomes NaN and is refused, as is 80.5; 0 passes, by convention a request for a free
    // port.
    if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`no such port: ${values.port}`)
    return { port, file: values.data, samples: values.samples, control: values.control }
  } catch (error) {
    console.error(`${errorText(error)}\n${usage}`)
    process.exit(2)
  }
}

const options = readOptions()
if (options.file) mkdirSync(dirname(options.file), { recursive: true })
const service = await startService({ ...options, announce: line => console.log(line) }).catch(
  (error: NodeJS.ErrnoException) => {
    console.error(error.code === 'EADDRINUSE' ? `端口 ${options.port} 已被占用` : error)
    process.exit(1)
  },
)
console.log(`Sign in with ${mobileOf(1001)} (张三) or ${mobileOf(2001)} (李四), password ${samplePassword}`)
console.log(
  'The same password: 13800004004 asks for a second factor, 13800004007 for new devices to be checked, 13800004006 is locked',
)
console.log(`本地服务已启动：${service.url}`)
console.log(`登录：张三 ${mobileOf(1001)}，李四 ${mobileOf(2001)}，密码 ${samplePassword}`)
console.log(
  '其他账号同此密码：许静雯 13800004004 需双因子认证，施宇航 13800004007 需验证新设备，吕欣妍 13800004006 已锁定',
)

/**
 * An error that left a timer's callback would end the process, so a failed round is logged and the
 * next still comes.
 */
function remind() {
  try {
    service.remind()
  } catch (error) {
    console.error('日程提醒失败', error)
  }
}
setInterval(remind, 10_000).unref()

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  // `once` gives the signal its default effect back, so a second one ends a stop that hangs.
  process.once(signal, () => void service.stop().then(() => process.exit(0)))
}
