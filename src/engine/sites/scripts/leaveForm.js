import { ask, beAllowed, beKnown, onClick } from "./client.js";

const [form] = document.forms;
const notice = document.getElementById("notice");

onClick("choose-deputy", notice, async () => {
  await beKnown();
  const { deputy } = form.elements;
  const { result } = await ask("selectEnterpriseContact", {
    fromDepartmentId: 0,
    mode: "single",
    type: ["user"],
    selectedUserIds: deputy.value ? [deputy.value] : [],
  });
  const [chosen] = result.userList;
  deputy.value = chosen?.id ?? "";
  document.getElementById("deputy-name").textContent = chosen?.name ?? "";
});

onClick("choose-picture", notice, async () => {
  await beAllowed("chooseImage", "uploadImage");
  const { localIds } = await ask("chooseImage");
  const state = document.getElementById("picture-state");
  const submit = form.querySelector("button:not([type])");
  state.textContent = "正在上传…";
  submit.disabled = true;
  try {
    const { serverId } = await ask("uploadImage", { localId: localIds[0] });
    form.elements.picture.value = serverId;
    const shown = document.getElementById("picture-shown");
    shown.src = localIds[0];
    shown.hidden = false;
  } finally {
    submit.disabled = false;
    state.textContent = form.elements.picture.value && "已添加";
  }
  if (localIds.length > 1) notice.textContent = "只添加了第一张图片。";
});
