import { ask, beKnown, onClick } from "./client.js";

const notice = document.getElementById("notice");

onClick("share", notice, async ({ title, text, link }) => {
  await ask("shareAppMessage", { title, desc: text, link, imgUrl: "" });
  notice.textContent = "已分享";
});

onClick("chat", notice, async ({ people, name }) => {
  await beKnown();
  await ask("openEnterpriseChat", { userIds: people, groupName: name });
});
