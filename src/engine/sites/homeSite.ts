import { lastingAddress } from "./addresses.ts";
import { html, type Markup } from "./html.ts";
import { forPeople, page, type Site, type Visit } from "./visit.ts";

/** What everybody may read, also before they have signed in, and the console of the administrators. */
export const homeSite: Site = (visit) => {
  const { pathname } = visit.address;
  if (pathname === "/admin") return consolePage(visit);
  const [title, content] = PAGES[pathname] ?? [];
  return title && content ? page(visit, title, html`<h1>${title}</h1>${content(visit)}`) : undefined;
};

/** In figures, what the organisation has. */
const consolePage = forPeople((visit, visitor) => {
  const { organisation } = visit;
  const mayEnter = organisation.row`SELECT 1 FROM people WHERE id = ${visitor.person} AND is_administrator`;
  if (!mayEnter) return { ...page(visit, "管理后台", html`<h1>无权访问</h1>`, visitor), status: 403 };
  const { members, departments, apps } = organisation.row<{ members: number; departments: number; apps: number }>`
    SELECT (SELECT count(*) FROM people WHERE company = mine.company AND status = 'member') AS members,
      (SELECT count(*) FROM departments WHERE company = mine.company) AS departments,
      (SELECT count(*) FROM apps) AS apps
    FROM people AS mine WHERE id = ${visitor.person}`!;
  const content = html`<h1>管理后台</h1>
<ul><li>成员 ${members} 人</li><li>部门 ${departments} 个</li><li>应用 ${apps} 个</li></ul>
<p><a href="${visit.realAddress(lastingAddress("news", "/new"))}">发布公告</a></p>`;
  return page(visit, "管理后台", content, visitor);
});

const PAGES: Record<string, [title: string, content: (visit: Visit) => Markup]> = {
  "/": [
    "欢迎",
    ({ realAddress }) => html`<ul class="list">
<li><a href="${realAddress(lastingAddress("news", "/"))}"><strong>公告</strong><small>单位的最新消息</small></a></li>
<li><a href="/help"><strong>帮助与反馈</strong><small>常见问题</small></a></li>
<li><a href="/eula"><strong>服务协议</strong></a></li>
<li><a href="/privacy"><strong>隐私指引</strong></a></li></ul>`,
  ],
  "/help": [
    "帮助与反馈",
    () => html`
<h2>怎样找到同事或聊天？</h2>
<p>在会话列表上方的搜索框里输入姓名、拼音、部门或聊天内容。</p>
<h2>消息发送失败怎么办？</h2>
<p>网络恢复后，点击消息旁的“重新发送”。没有发出的内容会一直保留。</p>
<h2>怎样撤回一条消息？</h2>
<p>右键点击自己发出的消息，选择“撤回”。超过单位规定的时间后无法撤回。</p>
<h2>忘记了密码？</h2>
<p>可以用手机验证码登录；没有绑定手机时，请联系管理员重置密码。</p>
<h2>还有其他问题</h2>
<p>请联系院办公室，或拨打内线 8201。</p>`,
  ],
  "/eula": [
    "服务协议",
    () => html`
<p>本客户端由您所在的单位部署，供工作沟通使用。登录即表示您同意以下约定。</p>
<h2>一、帐号</h2>
<p>帐号由单位分配，仅限本人使用。请妥善保管密码；发现他人使用您的帐号时，请立即修改密码并告知管理员。</p>
<h2>二、使用</h2>
<p>请勿发送违法内容，请勿将单位的资料发送给无关人员。单位可以限制外部联系、文件传输等功能。</p>
<h2>三、服务</h2>
<p>单位尽力保证服务稳定。维护期间服务可能中断，单位会提前发布公告。</p>`,
  ],
  "/privacy": [
    "隐私指引",
    () => html`
<h2>保存哪些信息</h2>
<p>姓名、部门、职务和联系方式由单位维护。消息和文件保存在单位自己的服务器上。</p>
<h2>谁能看到</h2>
<p>聊天内容只有该聊天的成员能看到。您可以在个人资料中隐藏部分联系方式。</p>
<h2>留在电脑上的内容</h2>
<p>为了加快打开速度，部分图片和文件会保存在您的电脑上。退出登录后，头像会被删除；下载的文件请自行处理。</p>
<h2>日志</h2>
<p>日志用于排查故障，其中没有聊天内容和密码。</p>`,
  ],
};
