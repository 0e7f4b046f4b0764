/*
 * Ties the phone's navigation to the shell store: the bar and buttons write flags into it, and
 * those flags decide which sheet or drawer is rendered. A change of path or query closes the
 * drawer and the features sheet, while the quick-create sheet is closed by its own callback. The
 * chosen modules are parsed from two preferences, and moves made in the features sheet are written
 * back to the same two.
 */
import { Suspense, useEffect } from "react";
import { useLocation } from "react-router";
import { readMobileNavState } from "@/core/navigation";
import { usePreferences } from "@/core/preferences";
import { later, useIsMobile } from "@/core/ui";
import { MobileQuickCreateSheet } from "./MobileQuickCreateSheet";
import { PhoneBottomBar } from "./PhoneBottomBar";
import { loadDrawerLists, resetPhoneShell, usePhoneShell } from "./phone-shell";
import { QuickCreateButton } from "./QuickCreateButton";
import "./phone.css";

/**
 * Both are rendered inside a `Suspense` without a fallback, so nothing is shown in their place
 * while their code loads.
 */
const AllFeaturesSheet = later(() => import("./features/AllFeaturesSheet"));
const TodoDrawer = later(() => import("./drawer/TodoDrawer"));

const openQuickCreate = () => usePhoneShell.setState({ quickCreateOpen: true });
const closeQuickCreate = () => usePhoneShell.setState({ quickCreateOpen: false });
const closeDrawer = () => usePhoneShell.setState({ drawerOpen: false });

interface PhoneNavigationProps {
  onSearch(): void;
  onProfile(): void;
}

/** The phone's bottom bar and everything that opens over the page from it or from the app bar. */
export function PhoneNavigation({ onSearch, onProfile }: PhoneNavigationProps) {
  const { pathname, search } = useLocation();
  const isMobile = useIsMobile();
  const drawerOpen = usePhoneShell((shell) => shell.drawerOpen);
  const quickCreateOpen = usePhoneShell((shell) => shell.quickCreateOpen);
  // One field with the values "closed", "browsing" and "editing", so the sheet can't be closed and
  // in editing at the same time.
  const features = usePhoneShell((shell) => shell.features);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another page or query closes them
  useEffect(() => usePhoneShell.setState({ drawerOpen: false, features: "closed" }), [pathname, search]);

  // The tasks page wants the lists even with the drawer shut, since the app bar's title is worked
  // out from them. On that page, opening or closing the drawer runs this again.
  useEffect(() => {
    if (drawerOpen || pathname === "/todos") loadDrawerLists();
  }, [drawerOpen, pathname]);

  // The empty dependency list registers the listener once per mount, and the cleanup removes that
  // same function. The store outlives this component, so it is reset here, or a later mount would
  // start with old flags.
  useEffect(() => {
    const editModules = () => usePhoneShell.setState({ features: "editing" });
    window.addEventListener("brenlow:edit-mobile-navigation", editModules);
    return () => {
      window.removeEventListener("brenlow:edit-mobile-navigation", editModules);
      resetPhoneShell();
    };
  }, []);

  return (
    <>
      <PhoneBottomBar
        keys={useChosenModules().bottom}
        featuresOpen={features !== "closed"}
        onOpenFeatures={() => usePhoneShell.setState({ features: "browsing" })}
      />
      {pathname !== "/agent" && <QuickCreateButton open={quickCreateOpen} onOpen={openQuickCreate} />}
      {quickCreateOpen && <MobileQuickCreateSheet onClose={closeQuickCreate} />}
      {isMobile && pathname === "/todos" && (
        <Suspense>
          <TodoDrawer open={drawerOpen} onClose={closeDrawer} />
        </Suspense>
      )}
      {features !== "closed" && (
        <Suspense>
          <Features editing={features === "editing"} onSearch={onSearch} onProfile={onProfile} />
        </Suspense>
      )}
    </>
  );
}

/**
 * Takes a getter instead of values so that rendering and `editPrefs` share one way of parsing,
 * each with its own source of the stored strings.
 */
const chosenModules = (read: (key: string) => string) =>
  readMobileNavState(read("mobileBottomNavKeys"), read("mobileAllNavKeys"));
const useChosenModules = () => chosenModules(usePreferences().getPref);

/**
 * `onSearch` and `onProfile` travel on to the sheet untouched as `openers`; the rest is bound to
 * preferences and the store here.
 */
function Features({ editing, ...openers }: PhoneNavigationProps & { editing: boolean }) {
  const { loadedFromServer, editPrefs, syncState, retrySync } = usePreferences();
  return (
    <AllFeaturesSheet
      {...openers}
      state={useChosenModules()}
      isLoaded={loadedFromServer}
      initialEditing={editing}
      onMove={(move) => {
        // `move` works on what `read` gives at the time of the edit, not on the rendered state.
        // Both lists are returned in one edit because a module that enters one leaves the other;
        // saving them apart could store it twice or lose it.
        editPrefs((read) => {
          const { bottom, all } = move(chosenModules(read));
          return { mobileBottomNavKeys: JSON.stringify(bottom), mobileAllNavKeys: JSON.stringify(all) };
        });
        retrySync();
      }}
      saveState={syncState}
      onRetrySave={retrySync}
      onCreate={openQuickCreate}
      onClose={() => usePhoneShell.setState({ features: "closed" })}
    />
  );
}
