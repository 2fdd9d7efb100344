/*
 * Holds the fixed texts of the public pages in three tables, one for each locale, keyed by
 * pathname. The record at the end joins them by locale. homeSite looks up i18n.locale first and
 * the pathname second, calls the content function with the visit, and puts the title both into the
 * page's title and into a heading above the content. A pathname without an entry gives undefined
 * there, and so no page from this site.
 */
import type { Locale } from "../../common/texts.ts";
import { lastingAddress } from "./addresses.ts";
import { html, type Markup } from "./html.ts";
import type { Visit } from "./visit.ts";

/**
 * The title is plain text, which html escapes when homeSite inserts it. The content returns
 * Markup, which goes in unchanged. It is a function so that it can use the current visit, as the
 * welcome pages do for the address of the announcements; the other pages ignore the argument.
 */
type Page = [title: string, content: (visit: Visit) => Markup];

/**
 * Keys are whole pathnames and must match exactly: "/help" is found, "/help/" is not. The list
 * under "/" links to the other three keys by plain path, so a renamed key needs its link renamed
 * too. The announcements belong to the news site, so their link is made by lastingAddress and
 * passed through the visit's realAddress instead.
 */
const simplified: Record<string, Page> = {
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
<p>在会话列表上方的搜索框里输入姓名、拼音、群名称或聊天内容。部门可以在“通讯录”中搜索。</p>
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

/**
 * Needs the same keys as the simplified table, because homeSite does not fall back to another
 * locale: a page left out here would be missing for zh_HK only. The texts are not a sign-by-sign
 * conversion of the simplified ones. Titles, terms and quotation marks differ, so a change has to
 * be worded here as well.
 */
const traditional: Record<string, Page> = {
  "/": [
    "歡迎",
    ({ realAddress }) => html`<ul class="list">
<li><a href="${realAddress(lastingAddress("news", "/"))}"><strong>公告</strong><small>單位的最新消息</small></a></li>
<li><a href="/help"><strong>幫助與意見</strong><small>常見問題</small></a></li>
<li><a href="/eula"><strong>服務協議</strong></a></li>
<li><a href="/privacy"><strong>私隱指引</strong></a></li></ul>`,
  ],
  "/help": [
    "幫助與意見",
    () => html`
<h2>怎樣找到同事或聊天？</h2>
<p>在聊天列表上方的搜尋框輸入姓名、拼音、群組名稱或聊天內容。部門可以在「通訊錄」中搜尋。</p>
<h2>訊息傳送失敗怎麼辦？</h2>
<p>網路恢復後，點選訊息旁的「重新傳送」。沒有傳出的內容會一直保留。</p>
<h2>怎樣撤回一則訊息？</h2>
<p>在自己傳出的訊息上按右鍵，選擇「撤回」。超過單位規定的時間後無法撤回。</p>
<h2>忘記了密碼？</h2>
<p>可以用手機驗證碼登入；沒有綁定手機時，請聯絡管理員重設密碼。</p>
<h2>還有其他問題</h2>
<p>請聯絡院辦公室，或撥打內線 8000。</p>`,
  ],
  "/eula": [
    "服務協議",
    () => html`
<p>本客戶端由您所在的單位部署，供工作溝通使用。登入即表示您同意以下約定。</p>
<h2>一、帳號</h2>
<p>帳號由單位分配，僅限本人使用。請妥善保管密碼；發現他人使用您的帳號時，請立即修改密碼並告知管理員。</p>
<h2>二、使用</h2>
<p>請勿傳送違法內容，請勿將單位的資料傳送給無關人員。單位可以限制外部聯絡、檔案傳輸等功能。</p>
<h2>三、服務</h2>
<p>單位盡力保證服務穩定。維護期間服務可能中斷，單位會提前發佈公告。</p>`,
  ],
  "/privacy": [
    "私隱指引",
    () => html`
<h2>儲存哪些資訊</h2>
<p>姓名、部門、職務和聯絡方式由單位維護。訊息和檔案儲存在單位自己的伺服器上。</p>
<h2>誰能看到</h2>
<p>聊天內容只有該聊天的成員能看到。您可以在個人資料中隱藏部分聯絡方式。</p>
<h2>留在電腦上的內容</h2>
<p>為了加快開啟速度，部分圖片和檔案會儲存在您的電腦上。登出時，可以選擇清空這些內容。</p>
<h2>日誌</h2>
<p>日誌用於排查故障，其中沒有聊天內容和密碼。</p>`,
  ],
};

/**
 * The same four pages, with the same links. Facts such as extension 8000 stand in all three tables
 * and have to be changed in each.
 */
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
<p>Type a name, its pinyin, the name of a group or something that was said into the search field above your chats. Departments are found in “Contacts”.</p>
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

/**
 * The Record type demands a table for every Locale, so homeSite can index by locale without a
 * check. Pathnames are any string to the compiler, which is why the lookup there falls back to an
 * empty array. For example, en_US and "/help" give the title "Help and feedback".
 */
export const homePages: Record<Locale, Record<string, Page>> = {
  zh_CN: simplified,
  zh_HK: traditional,
  en_US: english,
};
