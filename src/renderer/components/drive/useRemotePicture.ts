import { ref, watch } from "vue";
import { replaceAdminIpOrDomain } from "../../lib/links/addresses.ts";
import { imageLocalPath } from "../../lib/messageAccess/pictures.ts";

/** The picture at an address of the organisation's server, once it is on this machine. */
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
