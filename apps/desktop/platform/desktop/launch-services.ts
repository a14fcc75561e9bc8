/** What a Mac's tool for its register of applications is called; no search path leads to it. */
export const LAUNCH_SERVICES =
  "/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister";
