/*
 * Draws who is signed in as a heading and a line of text. `start` completes the web resource
 * handshake with the desktop bridge, subscribes to session changes and then reads the present
 * session; `drawAccount` draws both answers, each replacing what was shown.
 */
import type { AccountSnapshot } from '#common/account.ts'
import type { DovrelDesktop } from '#common/bridge/index.ts'
import { withoutTransportPrefix } from '#common/failure.ts'

const desktop = (window as { dovrelDesktop?: DovrelDesktop }).dovrelDesktop
const app = document.getElementById('app')

/** The place of the sign-in screen: says who is signed in, which only the main process knows. */
function draw(title: string, detail: string) {
  const heading = document.createElement('h1')
  heading.textContent = title
  const text = document.createElement('p')
  text.className = 'quiet'
  text.textContent = detail
  app?.replaceChildren(heading, text)
}

const drawAccount = ({ user }: AccountSnapshot) =>
  user ? draw('已登录', user.phone_masked) : draw('请登录', '登录页面即将开放')

async function start() {
  if (!desktop) return draw('请在桌面客户端中打开', '此页面需要 Morvia AI 桌面客户端')
  draw('正在打开…', '')
  const handshake = await desktop.webResourceInfo()
  if (handshake) await desktop.webResourceReady(handshake)
  // Subscribed before the first read, so that a change while `getSession` waits is drawn too.
  desktop.onSessionChanged(drawAccount)
  try {
    drawAccount(await desktop.getSession())
  } catch (error) {
    draw('暂时无法登录', withoutTransportPrefix((error as Error).message))
  }
}

void start()
