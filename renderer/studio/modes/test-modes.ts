/** Development aids, switched on by the page's address and read from it at each call. */
export interface TestModes {
  isLocalPreviewHost(): boolean;
  hasLocalRilo3dTestUnlock(): boolean;
  hasLocalOvCordaTestUnlock(): boolean;
  hasLocalTormakMouseTestUnlock(): boolean;
  rProPreviewEnabled(): boolean;
}
