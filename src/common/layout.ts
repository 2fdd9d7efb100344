/** Default sizes in pixels. */
export const defaultValue = {
  /** Also the minimum size of the main window. */
  mainWinSize: { width: 960, height: 680 },
  /** Its smallest width while the history stands beside the conversation. */
  minWinWidth: 960,
  sideNavBar: 60,
  homeChat: 250,
  homeEditor: 150,
  /** What a search has found is never narrower. */
  homeSearchList: 320,
  historySearch: 280,
  homeSideBar: 120,
  homeSideBarMax: 200,
  historyPicker: 360,
  chatBox: 900,
  contact: 250,
  workbanch: 300,
  updateApplication: [490, 340],
} as const;

/** The main window while nobody is signed in. */
export const SIGN_IN_SIZE = { width: 300, height: 420 } as const;
