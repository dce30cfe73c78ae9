/** Development aids, switched on by the page's address and read from it at each call. */
export interface Local3dMode {
  /** Any keyboard's 3D view, with the test hooks. */
  hasLocalRilo3dTestUnlock(): boolean;
  hasLocalOvCordaTestUnlock(): boolean;
  /** The page of any mouse. */
  hasLocalTormakMouseTestUnlock(): boolean;
  rProPreviewEnabled(): boolean;
}

/** An address brackets an IPv6 host. */
const LOCAL_TEST_HOSTS: readonly string[] = ["localhost", "127.0.0.1", "::1", "[::1]"];

export function isLocalPreviewHost({ protocol, hostname }: Pick<URL, "protocol" | "hostname">): boolean {
  return protocol === "file:" || LOCAL_TEST_HOSTS.includes(hostname);
}

/** `currentAddress` is asked at each call: the address changes while the page is open. */
export function createLocal3dMode(currentAddress = () => new URL(location.href)): Local3dMode {
  function locally(wanted: (query: URLSearchParams) => boolean): boolean {
    const address = currentAddress();
    return wanted(address.searchParams) && isLocalPreviewHost(address);
  }

  return {
    hasLocalRilo3dTestUnlock: () => locally((query) => query.has("ovhe_3d_test")),
    hasLocalOvCordaTestUnlock: () => locally((query) => query.has("ov_corda_test")),
    hasLocalTormakMouseTestUnlock: () => locally((query) => query.has("ov_mouse_test")),
    rProPreviewEnabled: () => locally((query) => query.get("ov_r_pro_preview") === "1"),
  };
}
