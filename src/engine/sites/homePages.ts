import { lastingAddress } from "./addresses.ts";
import { html, type Markup } from "./html.ts";
import type { Language, Visit } from "./visit.ts";

type Page = [title: string, content: (visit: Visit) => Markup];

const chinese: Record<string, Page> = {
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
<p>请联系院办公室，或拨打内线 8000。</p>`,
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
<p>为了加快打开速度，部分图片和文件会保存在您的电脑上。退出登录时，可以选择清空这些内容。</p>
<h2>日志</h2>
<p>日志用于排查故障，其中没有聊天内容和密码。</p>`,
  ],
};

const english: Record<string, Page> = {
  "/": [
    "Welcome",
    ({ realAddress }) => html`<ul class="list">
<li><a href="${realAddress(lastingAddress("news", "/"))}"><strong>Announcements</strong><small>News of your organisation, in Chinese</small></a></li>
<li><a href="/help"><strong>Help and feedback</strong><small>Common questions</small></a></li>
<li><a href="/eula"><strong>Terms of service</strong></a></li>
<li><a href="/privacy"><strong>Privacy</strong></a></li></ul>`,
  ],
  "/help": [
    "Help and feedback",
    () => html`
<h2>How do I find a colleague or a chat?</h2>
<p>Type a name, its pinyin, a department or something that was said into the search field above your chats.</p>
<h2>A message was not sent. What now?</h2>
<p>Click “Send again” beside it once the network is back. What was not sent is kept.</p>
<h2>How do I take back a message?</h2>
<p>Right-click your own message and choose “Recall”. Your organisation sets for how long this is possible.</p>
<h2>I have forgotten my password.</h2>
<p>Sign in with a code sent to your phone. If no phone is bound to your account, ask your administrator for a new password.</p>
<h2>Anything else?</h2>
<p>Ask the general office, extension 8000.</p>`,
  ],
  "/eula": [
    "Terms of service",
    () => html`
<p>Your organisation provides this client for communication at work. By signing in you agree to the following.</p>
<h2>1. Accounts</h2>
<p>Your organisation gives you your account, for yourself only. Keep your password safe. If somebody else uses your account, change the password at once and tell your administrator.</p>
<h2>2. Use</h2>
<p>Send nothing unlawful, and no material of your organisation to people it does not concern. Your organisation may restrict external contacts, file transfers and other functions.</p>
<h2>3. Service</h2>
<p>Your organisation does its best to keep the service running. It may be interrupted for maintenance, which is announced in advance.</p>`,
  ],
  "/privacy": [
    "Privacy",
    () => html`
<h2>What is stored</h2>
<p>Your organisation maintains names, departments, positions and contact details. Messages and files are kept on its own servers.</p>
<h2>Who can see it</h2>
<p>Only the members of a chat can see what is said in it. You can hide some of your contact details in your profile.</p>
<h2>What stays on your computer</h2>
<p>Some pictures and files are kept on your computer, so that they open sooner. When you sign out you can have them deleted.</p>
<h2>Logs</h2>
<p>Logs help to find faults. They contain no messages and no passwords.</p>`,
  ],
};

export const homePages: Record<Language, Record<string, Page>> = { "zh-CN": chinese, en: english };
