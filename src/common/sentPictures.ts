/** Extensions of files that are sent as pictures. All others are sent as files. */
export const SENT_PICTURES = ["png", "jpg", "jpeg", "gif", "tif", "tiff"];
