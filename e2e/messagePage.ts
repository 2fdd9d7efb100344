/** The page of messageMarkup.test.ts. */

import { postProcessRichMessage } from "../src/renderer/lib/message/richText.ts";
import { addSearchKeyTag } from "../src/renderer/lib/message/searchTags.ts";

const page = { addSearchKeyTag, postProcessRichMessage };

declare global {
  var messagePage: typeof page;
}

globalThis.messagePage = page;
