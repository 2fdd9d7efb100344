import { ref, watch } from "vue";
import { replaceAdminIpOrDomain } from "../../lib/links/addresses.ts";
import { imageLocalPath } from "../../lib/messageAccess/pictures.ts";

/** Downloads a picture from the organisation's server, because pages can only show local files. */
export function useRemotePicture(address: () => string | undefined) {
  const path = ref("");
  watch(
    address,
    async (asked) => {
      path.value = "";
      const found = asked ? await imageLocalPath(await replaceAdminIpOrDomain(asked)) : "";
      if (asked === address()) path.value = found;
    },
    { immediate: true },
  );
  return path;
}
