import { ref } from "vue";

/**
 * The session has ended, and the page is about to be loaded anew. Nothing is shown any more, so that whoever writes on
 * gets nothing done, and what goes with the page can no longer be stored in anybody's name.
 */
export const isLeaving = ref(false);
