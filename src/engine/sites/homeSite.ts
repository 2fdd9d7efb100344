import { i18n, inLanguage } from "../../common/translator.ts";
import { lastingAddress } from "./addresses.ts";
import { homePages } from "./homePages.ts";
import { html } from "./html.ts";
import { forPeople, page, type Site } from "./visit.ts";

/** Public pages, which need no sign-in, and the console for administrators. */
export const homeSite: Site = (visit) => {
  const { pathname } = visit.address;
  if (pathname === "/admin") return inLanguage("zh_CN", () => consolePage(visit));
  const [title, content] = homePages[i18n.locale][pathname] ?? [];
  if (!title || !content) return undefined;
  return page(visit, title, html`<h1>${title}</h1>${content(visit)}`);
};

/** The console shows numbers about the organisation. */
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
