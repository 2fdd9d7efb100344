/** Extensions of the files that go into chats as pictures. All others go as files. */
export const SENT_PICTURES = ["png", "jpg", "jpeg", "gif", "tif", "tiff"];
