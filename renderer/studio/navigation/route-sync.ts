export interface RouteSync {
  showLandingRoute(message?: string, options?: { replace?: boolean }): void;
  /** Shows what the address and the connected devices call for; false when that is the gate. */
  syncAppRoute(options?: { replace?: boolean }): Promise<boolean>;
}
