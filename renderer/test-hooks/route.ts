import type { AccountPeripheral } from "../core/state/device-library";
import type { TestHooksContext } from "../studio/wiring/test-hooks";

export const TEST_USER_ID = "browser-test-user";

interface RouteState {
  signedIn?: boolean;
  /** Marks a keyboard as connected, although none can be reached. */
  connected?: boolean;
  layout?: string;
  skin?: string;
  records?: readonly AccountPeripheral[];
  name?: string;
  email?: string;
  path?: ReturnType<TestHooksContext["appRoutePath"]>;
}

/** Test hooks for opening an address with a certain account and certain devices. */
export function routeHooks(context: TestHooksContext) {
  const { state } = context;
  const { auth, deviceLibrary } = state;
  return {
    async setRouteState({
      signedIn = false,
      connected = false,
      layout = state.layoutName,
      skin = "",
      records = [],
      name = "Browser Test",
      email = "browser-test@example.com",
      path = context.appRoutePath(),
    }: RouteState = {}) {
      if (layout !== state.layoutName && Object.hasOwn(context.LAYOUT_FILES, layout)) {
        await context.setLayout(layout);
      }
      if (skin) context.setRiloSkin(skin, { persist: false });
      // The parts of the page that show an account load with the first session update.
      if (!auth.user) await context.handleProfileAuthSession(null);
      const user = signedIn ? { id: TEST_USER_ID, email, user_metadata: { full_name: name } } : null;
      Object.assign(auth, { ready: true, user, session: user && { user } });
      state.connected = Boolean(connected);
      deviceLibrary.records = Array.isArray(records) ? records.map((record) => ({ ...record })) : [];

      context.writeAppRoute(path, { replace: true });
      context.renderProfileLists();
      context.updateConnectionStatus();
      await context.syncAppRoute({ replace: true });
      return {
        path: context.appRoutePath(),
        signedIn: auth.user !== null,
        connected: state.connected,
        view: deviceLibrary.view,
      };
    },
  };
}
