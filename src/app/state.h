#pragma once

#include <tuple>

#include "catalogues.h"
#include "guide_store.h"
#include "http.h"
#include "known_fingerprints.h"
#include "log_upload.h"
#include "market.h"
#include "opened_log.h"
#include "ota_ui.h"
#include "sign_in.h"
#include "store.h"
#include "wcl_api.h"

namespace tallowick {

// The objects that live as long as the program. A command gets those that its function has as parameters.
struct AppState {
    AppStore store{open_application_folder()};
    HttpClient http_client{"Tallowick/0.1.0"};
    Catalogues catalogues{store, http_client};
    KnownFingerprints fingerprints{};
    BnetSignIn pending_bnet_login{};
    WclSession wcl_session{};
    OpenedLog opened_log{};
    UploadLine upload_line{};
    GuideStore guide{store.app_data_dir(), active_ui_version};
    Market market{store, http_client};

    auto parts() {
        return std::tie(store,
            http_client,
            catalogues,
            fingerprints,
            pending_bnet_login,
            wcl_session,
            opened_log,
            upload_line,
            guide,
            market,
            market.names);
    }
};

}  // namespace tallowick
