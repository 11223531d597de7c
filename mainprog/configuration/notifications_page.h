#pragma once
#include <string>

#include "data/tables/parameml.h"
#include "data/tables/secusuml.h"
#include "data/tables/secusunotify.h"
#include "mainprog/configuration/settings_window.h"

namespace shop::mainprog {

/**
 * The page of the company window that registers the shop at the notification service and keeps its recipients.
 * Registration and recipients are stored at once, whatever button closes the window.
 */
class NotificationsPage {
  public:
    NotificationsPage(SettingsWindow& w, ParameML& par);
    NotificationsPage(const NotificationsPage&) = delete;

    /** After the company was stored: opens or closes the session with the service, as the record now says. */
    void followSwitch();

  private:
    void addRegistration();
    void addLists();
    void registerApplication();
    void beginSession();
    void addHighlightedUser();
    void removeHighlightedRecipient();
    std::string serviceAddress() const;

    SettingsWindow& w_;
    ParameML& par_;
    std::string sessionAddress_;              // the service and installation that an open session belongs to
    std::string typedUser_, typedRecipient_;  // letters typed on a list, to find a name
    SecUsuML sec_;
    SecUsuNotify secn_;
    ui::List *users_ = nullptr, *recipients_ = nullptr;
};

}  // namespace shop::mainprog
