/** Development aids. The page's address turns them on and is read at each call. */
export interface Local3dMode {
  /** Shows any keyboard in 3D, with the test hooks. */
  hasLocalRilo3dTestUnlock(): boolean;
  hasLocalOvCordaTestUnlock(): boolean;
  /** Shows the page of any mouse. */
  hasLocalTormakMouseTestUnlock(): boolean;
  rProPreviewEnabled(): boolean;
}

/** Hosts of local pages. An address puts an IPv6 host in brackets. */
const LOCAL_TEST_HOSTS: readonly string[] = ["localhost", "127.0.0.1", "::1", "[::1]"];

export function isLocalPreviewHost({ protocol, hostname }: Pick<URL, "protocol" | "hostname">): boolean {
  return protocol === "file:" || LOCAL_TEST_HOSTS.includes(hostname);
}

/** Calls `currentAddress` each time, because the address changes while the page is open. */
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
