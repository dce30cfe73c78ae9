/*
 * Keeps the list of an account's devices in the shared deviceLibrary state and in a server table.
 * Loading fetches the rows, newest connection first, and marks the list with the user's id, so
 * that later loads for that user return it without a request. Remembering a device changes the
 * shared list at once and then writes the row. Both ways end in show, which replaces the list and
 * redraws the device hub.
 */
import type { PeripheralRecord } from "../../../core/controllers";
import type { AccountPeripheral } from "../../../core/state/device-library";
import { peripheralTypeForModel } from "../../../registry";
import { accountErrorMessage } from "../account-error";
import type { ProfileContext } from "../context";
import { withTimeout } from "../with-timeout";

const ACCOUNT_PERIPHERALS_TABLE = "user_peripherals";

/** The devices that the account has used, as stored on its server. */
export interface UsedDevices {
  /** Loads the devices, once for each user. */
  loadAccountPeripherals(): Promise<readonly AccountPeripheral[]>;
  /** Saves a device in the account. Returns true if that worked. */
  rememberPeripheral(record: PeripheralRecord): Promise<boolean>;
}

const COLUMNS = "peripheral_type, model_key, display_name, first_connected_at, last_connected_at";

export function createUsedDevices(context: ProfileContext): UsedDevices {
  const { state, page } = context;
  const { auth, deviceLibrary } = state;

  function show(records: AccountPeripheral[], loadedFor: string): readonly AccountPeripheral[] {
    Object.assign(deviceLibrary, { records, loadedFor });
    page.hub.renderDeviceHub();
    return records;
  }

  /** Moves the device to the top of the list, with the time of its first connection if that is known. */
  function putFirst(device: Omit<AccountPeripheral, "first_connected_at">): void {
    // The type and the model together identify a device, as in the conflict key of the upsert
    // below.
    const isSame = (other: AccountPeripheral) =>
      other.peripheral_type === device.peripheral_type && other.model_key === device.model_key;
    // From the list A, B, C, connecting C gives C, A, B, and C keeps its first time. A new device
    // D gives D, A, B, C, with its current connection as the first one.
    const first_connected_at =
      deviceLibrary.records.find(isSame)?.first_connected_at ?? device.last_connected_at;
    const others = deviceLibrary.records.filter((other) => !isSame(other));
    show([{ ...device, first_connected_at }, ...others], deviceLibrary.loadedFor);
  }

  return {
    async loadAccountPeripherals() {
      const { client, user } = auth;
      if (!client || !user) return show([], "");
      if (deviceLibrary.loadedFor === user.id) return deviceLibrary.records;
      let records: AccountPeripheral[] = [];
      try {
        const table = client.from(ACCOUNT_PERIPHERALS_TABLE);
        const { data, error } = await withTimeout(
          table.select(COLUMNS).order("last_connected_at", { ascending: false }).retry(false),
        );
        if (error) throw error;
        records = data;
      } catch (error) {
        // The request may end after this user has signed out or another has signed in. Its error
        // or its rows then no longer concern the account that is shown.
        if (auth.user?.id === user.id)
          page.core.log("Device library sync paused", accountErrorMessage(error));
      }
      return auth.user?.id === user.id ? show(records, user.id) : deviceLibrary.records;
    },

    async rememberPeripheral({ peripheralType, modelKey, displayName }) {
      const { client, user } = auth;
      const isKnown = peripheralType && peripheralTypeForModel(modelKey) === peripheralType;
      if (!client || !user || !isKnown || !displayName) return false;
      const device = {
        peripheral_type: peripheralType,
        model_key: modelKey,
        display_name: displayName,
        last_connected_at: new Date().toISOString(),
      };
      // The hub shows the device before the server answers, and keeps showing it if the server
      // refuses.
      putFirst(device);
      // A known device updates its row instead of adding a second one. The row leaves out
      // first_connected_at, so the update doesn't touch the stored value.
      const { error } = await client
        .from(ACCOUNT_PERIPHERALS_TABLE)
        .upsert({ user_id: user.id, ...device }, { onConflict: "user_id,peripheral_type,model_key" });
      if (error) page.core.log("Device library sync paused", accountErrorMessage(error));
      return !error;
    },
  };
}
